/*
 * Asks for a name, a master code and a number of manches, and sets up a league from them. While
 * the form is filled in, it lists the codes that will be linked and the competitions that carry
 * them. On saving, the competition that will hold the league is looked up, an existing league
 * there is replaced only after a confirmation, and the view model does the rest.
 */
import { generateLeagueSuffixes, generateLegCode, LEAGUE_MAX_STAGES } from '../../core/engine/league/league-settings'
import { numberField, textField } from '../../core/ui/form/fields'
import { html } from '../../core/ui/html'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import type { LeagueViewModel } from './league.vm'
import { legText } from './leg-text'

/** Codes have no hyphens, but people write them. */
const codeOf = (typed: string) => typed.toUpperCase().replace(/[^A-Z0-9]/g, '')

interface Values {
  leagueName: string
  masterCode: string
  /**
   * Null when the field holds no number; save then takes 3, the value the form starts with.
   */
  numLegs: number | null
}

/** Links the competitions that carry the codes of a league with the one that holds its standings. */
export function openCreation(vm: LeagueViewModel) {
  const { i18n, state, toastService } = vm
  const { t } = i18n
  // Both sides are reduced to capitals and digits, so ab-12 finds AB12.
  const withCode = (code: string) => state.tournaments.find(({ ToCode }) => codeOf(ToCode) === codeOf(code))

  /** The competition of that code holds the league, else the selected one. */
  const masterOf = (masterCode: string) => (masterCode && withCode(masterCode)) || state.tournament

  return openFormDialog<Values, void>({
    i18n,
    title: t('league.setup.createLeague', 'Set up a league'),
    values: { leagueName: '', masterCode: state.tournament.ToCode, numLegs: 3 },
    fields: (form) => {
      const { masterCode, numLegs } = form.values
      // Worked out from the current form values whenever the fields are drawn, so the list follows
      // the typed code and number.
      const codes = generateLeagueSuffixes(numLegs).map((suffix) => generateLegCode(masterCode, suffix))
      const textOf = (leg: ReturnType<typeof withCode>) =>
        leg ? legText(leg, i18n) : t('league.setup.noTournament', 'no tournament has this code yet')
      return html`
        ${textField(form, 'leagueName', t('league.setup.leagueName', 'League name'))}
        <div class="mw-fields">
          ${textField(form, 'masterCode', t('league.setup.masterCode', 'Master tournament code'), { required: true, attributes: html`maxlength="10"` })}
          ${numberField(form, 'numLegs', t('league.setup.numLegs', 'Number of manches'), { min: 1, max: LEAGUE_MAX_STAGES })}
        </div>
        ${
          masterCode &&
          html`
            <div>
              <p class="mw-field__label">${t('league.setup.codePatternHint', 'Tournaments that will be linked:')}</p>
              <ul>
                ${codes.map((code) => html`<li>${code}: ${textOf(withCode(code))}</li>`)}
              </ul>
            </div>`
        }`
    },
    saveLabel: t('league.setup.createLeague', 'Set up a league'),
    async save({ leagueName, masterCode, numLegs }) {
      const master = masterOf(masterCode)
      // Reads the league of the master chosen now, which need not be the selected competition, so
      // that the question below concerns the one that would be overwritten.
      const { settings } = await vm.readLeague(master.ToId)
      // A name or a single stage is enough to count as a league that could be lost.
      const isLeague = settings.leagueName || settings.stages.length
      const isConfirmed =
        !isLeague ||
        (await openConfirmDialog({
          i18n,
          title: master.ToName,
          message: t(
            'league.setup.confirmReplace',
            { name: settings.leagueName || master.ToName },
            'This tournament already holds the league “{name}”. Its manches, point grids and criteria will be replaced.',
          ),
          confirmLabel: t('league.setup.replace', 'Replace'),
          danger: true,
        }))
      // Thrown before anything is created, so declining leaves the existing league untouched.
      if (!isConfirmed) throw new Error(t('league.setup.kept', 'The league stays as it is.'))
      // The master goes along by its id, since a code that no competition carries falls back to
      // the selected one.
      await vm.createLeague({ leagueName, masterCode, numLegs: numLegs ?? 3, masterTournamentId: master.ToId })
      toastService.success(
        t('league.feedback.createLeagueSuccess', { name: master.ToName }, 'The league is set up in {name}.'),
      )
    },
  })
}
