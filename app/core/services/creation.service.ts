import { logoInDataUri } from '../engine/images'
import { getNextWeekendDates } from '../engine/rules/rule-definitions'
import { getSetSessionDefaults, type RawSet } from '../engine/rules/rule-set'
import { buildRuleTemplateFromRawSet } from '../engine/rules/rule-template'
import type { CreationFields } from '../engine/tournaments/creation'
import type { I18n } from '../i18n/i18n'
import type { Repositories } from '../repositories/contracts'
import { guessOffset } from '../timezone'
import type { SessionService } from './session.service'
import type { SettingsService } from './settings.service'

/** What somebody says of a new competition; all else comes from its rule set and from the settings. */
export interface NewCompetition {
  /** The rule set's file, and the name that organisers choose it by. */
  templateId?: string
  label?: string

  code?: string
  /** Without one, it is called as its set is. */
  name?: string
  /** Without them, it is on the next weekend. */
  startDate?: string
  endDate?: string
  location?: string
  organizerCode?: string
  organizerName?: string

  /** Without these, the settings of the installation and the sessions of the set decide. */
  timezone?: string
  country?: string
  currency?: string
  printLang?: string
  sessionName?: string
  targets?: number
  athletes?: number
}

const CODE_LENGTH = 8
const CODE_LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789'

export const generateCode = () =>
  Array.from({ length: CODE_LENGTH }, () => CODE_LETTERS[Math.floor(Math.random() * CODE_LETTERS.length)]).join('')

/** The code as competitions have it; one that would be too long, or empty, gives way to a new one. */
export function normalizeCreateCode(given = '') {
  const code = given.toUpperCase().replace(/[^A-Z0-9]/g, '')
  return code && code.length <= CODE_LENGTH ? code : generateCode()
}

interface Collaborators {
  i18n: Pick<I18n, 't'>
  toastService: { error(failure: Error): void }
  settingsService: Pick<SettingsService, 'getSettings' | 'getLogos'>
  sessionService: Pick<SessionService, 'save'>
  tournamentService: Pick<Repositories['tournament'], 'createFromRulePack' | 'uploadTournamentLogo'>
}

/** Makes competitions from rule sets, with what the organiser has chosen for all of them. */
export function createCreationService(collaborators: Collaborators) {
  const { i18n, toastService, settingsService, sessionService, tournamentService } = collaborators
  /** What a competition that starts on that day has unless somebody says otherwise. */
  function getCreateDefaults(startDate: string): CreationFields {
    const { organizerCode, organizerName, defaultCompetitionLocation, timezone, locale, currency } =
      settingsService.getSettings()
    return {
      code: generateCode(),
      organizer_code: organizerCode.trim() || 'LOCAL',
      organizer_descr: organizerName.trim() || 'Marwen Organizer',
      location: defaultCompetitionLocation.trim(),
      // Clocks may change between now and then.
      timezone: timezone.trim() || guessOffset(new Date(`${startDate}T12:00`)),
      country: 'FRA',
      ioc_code: 'FRA',
      currency: currency.trim() || 'EUR',
      print_lang: locale.trim() || 'fr',
    }
  }

  async function copyDefaultBrandingToTournament(tournamentId: number) {
    const { brandingLogoLeft, brandingLogoRight, brandingLogoBottom } = await settingsService.getLogos()
    for (const [slot, image] of Object.entries({ L: brandingLogoLeft, R: brandingLogoRight, B: brandingLogoBottom })) {
      const file = logoInDataUri(image)
      if (file) await tournamentService.uploadTournamentLogo(tournamentId, slot, { file })
    }
  }

  /** Creates a competition, gives it the organiser's logos and makes it the selected one. */
  async function saveCreate(fields: CreationFields) {
    const code = normalizeCreateCode(String(fields.code ?? ''))
    const tournament = await tournamentService.createFromRulePack({ ...fields, code })
    // The competition stands, whatever becomes of the rest; logos are chosen on its own screen, too.
    await copyDefaultBrandingToTournament(tournament.ToId).catch(toastService.error)
    await sessionService.save({ selectedTournamentId: tournament.ToId, selectedTournamentCode: tournament.ToCode })
    return tournament
  }

  return {
    getCreateDefaults,
    saveCreate,

    /** Creates a competition with the rules of a set. */
    createFromRawSet(rawSet: RawSet, competition: NewCompetition = {}) {
      const { templateId, label, code, name, location, organizerCode, organizerName } = competition
      const { timezone, currency, printLang, sessionName } = competition
      const weekend = getNextWeekendDates()
      const startDate = competition.startDate || weekend.startDate
      const endDate = competition.endDate || (competition.startDate ? startDate : weekend.endDate)
      const { targets, athletes } = getSetSessionDefaults(rawSet)
      const country = competition.country || rawSet.Tournament?.ToIocCode
      return saveCreate({
        ...getCreateDefaults(startDate),
        ...(code && { code }),
        ...(location && { location }),
        ...(organizerCode && { organizer_code: organizerCode }),
        ...(organizerName && { organizer_descr: organizerName }),
        ...(timezone && { timezone }),
        ...(country && { country, ioc_code: country }),
        ...(currency && { currency }),
        ...(printLang && { print_lang: printLang.slice(0, 2) }),
        name: name?.trim() || label?.trim() || rawSet.Tournament?.ToTypeName || 'Tournament',
        start_date: startDate,
        end_date: endDate,
        session_name: sessionName || i18n.t('tournaments.create.defaultSessionName', 'Qualification 1'),
        targets_per_session: competition.targets || targets,
        archers_per_target: competition.athletes || athletes,
        ruleTemplate: buildRuleTemplateFromRawSet(rawSet, { startDate, templateId, name: label }),
      })
    },
  }
}
export type CreationService = ReturnType<typeof createCreationService>
