import { ianseoImageDataUri, logoInDataUri } from '../../core/engine/images'
import type { LogoSlot } from '../../core/engine/tournaments/logos.store'
import { isCoded } from '../../core/errors'
import type { FileContent } from '../../core/files'
import { failureText } from '../../core/i18n/failures'
import { NO_LOGO, readLogoFile } from '../../core/ui/logo-file'
import type { TournamentViewModel } from './tournament.vm'

/** Where a logo stands on the competition's documents, in the order of the page. */
export const SLOTS = ['L', 'R', 'B'] as const satisfies LogoSlot[]

/** The logos that new competitions start with. */
const STANDARDS = { L: 'brandingLogoLeft', R: 'brandingLogoRight', B: 'brandingLogoBottom' } as const

const addressOf = (file?: FileContent) => ianseoImageDataUri(file?.bytes)

/** Reads the logos for the hub and the dialog. One that cannot be read counts as none. */
export async function readLogos({ state, tournamentService, draw }: TournamentViewModel) {
  const files = SLOTS.map((slot) =>
    tournamentService.getTournamentLogo(state.tournament.ToId, slot).catch(() => undefined),
  )
  const [L, R, B] = (await Promise.all(files)).map(addressOf) as [string, string, string]
  state.logos = { L, R, B }
  draw()
}

/** Stores a logo, or with no file takes the present one away. */
async function writeLogo(vm: TournamentViewModel, slot: LogoSlot, file: FileContent | undefined, shownIn: Element) {
  const { saveService, state } = vm
  const { ToId, ToName } = state.tournament
  const options = { label: ToName, shownIn }
  if (file) await saveService.save('tournament', 'uploadTournamentLogo', [ToId, slot, { file }], options)
  else await saveService.save('tournament', 'deleteTournamentLogo', [ToId, slot], options)
  state.logos = { ...state.logos!, [slot]: addressOf(file) }
  vm.draw()
}

export type LogoAnswer = { text: string; isProblem?: boolean }

/** What can be done with a logo; each answers what to tell the user. */
export function logoActions(vm: TournamentViewModel, shownIn: Element) {
  const { t } = vm.i18n
  return {
    async choose(slot: LogoSlot, chosen: File): Promise<LogoAnswer> {
      try {
        const { file, isResized } = await readLogoFile(chosen)
        await writeLogo(vm, slot, file, shownIn)
        return {
          text: isResized
            ? t('settings.preferences.brandingResized', 'Image was automatically resized to fit the 300KB limit.')
            : t('tournaments.branding.saved', 'Logo updated.'),
        }
      } catch (error) {
        if (isCoded(error, NO_LOGO)) return { text: failureText(error, vm.i18n), isProblem: true }
        throw error
      }
    },

    async remove(slot: LogoSlot): Promise<LogoAnswer> {
      await writeLogo(vm, slot, undefined, shownIn)
      return { text: t('tournaments.branding.removed', 'Logo removed.') }
    },

    /** Puts the installation's own logo there, which may be none. */
    async reset(slot: LogoSlot): Promise<LogoAnswer> {
      const { [STANDARDS[slot]]: standard } = await vm.settingsService.getLogos()
      await writeLogo(vm, slot, logoInDataUri(standard), shownIn)
      return { text: t('tournaments.branding.resetDone', 'Reset to the global default.') }
    },
  }
}
