/*
 * Turns the codes of the team engine into translated texts for the teams screen and its dialog.
 * Each function takes the translator and looks its code up in a table, so the engine's results
 * stay free of wording. The tones returned with a status also steer the screen, which takes
 * success to mean that a team needs no work. compositionText is used by both callers to spell out
 * an event's rule.
 */
import { categoryCode } from '../../core/engine/names'
import type { TeamCheck } from '../../core/engine/teams/team-checks'
import type { LooseReason, TeamGroup, TeamStatus } from '../../core/engine/teams/team-formation'
import type { TeamMode } from '../../core/engine/teams/team-modes'
import type { Translator } from '../../core/i18n/i18n'

/**
 * The names end up as suffixes of CSS classes such as mw-pill--warning, so a new tone needs a
 * matching style.
 */
type Tone = 'success' | 'warning' | 'danger'

/** In the order in which they are offered. */
export const modeTexts = ({ t }: Translator): { mode: TeamMode; label: string; help: string }[] => [
  {
    mode: 1,
    label: t('teams.mode.club', 'By club'),
    help: t('teams.mode.clubHelp', 'Each archer counts for their club. No named team.'),
  },
  {
    mode: 0,
    label: t('teams.mode.mixed', 'Club or named team'),
    help: t(
      'teams.mode.mixedHelp',
      'An archer counts for their named team if they have one, otherwise for their club: for a joint team of two clubs or a second team of a club.',
    ),
  },
  {
    mode: 2,
    label: t('teams.mode.named2', 'Named teams (club 2)'),
    help: t('teams.mode.named2Help', 'Only archers placed in a named team count. Typical for mixed teams.'),
  },
  {
    mode: 3,
    label: t('teams.mode.named3', 'Named teams (club 3)'),
    help: t(
      'teams.mode.named3Help',
      'Like club 2, on a second field: so an archer can be in two different named teams in two events.',
    ),
  },
]

/**
 * A team with a reserve gets the tone success as well, and the screen sorts by tone: changing a
 * tone here also changes which teams come first and which cards are marked.
 */
export const statusText = (status: TeamStatus, { t }: Translator): { tone: Tone; text: string } =>
  ({
    complete: { tone: 'success', text: t('teams.status.complete', 'Complete') },
    reserve: { tone: 'success', text: t('teams.status.reserve', 'Complete + reserve') },
    incomplete: { tone: 'warning', text: t('teams.status.incomplete', 'Incomplete') },
    flag: { tone: 'warning', text: t('teams.status.flag', 'Not ticked') },
    mix: { tone: 'danger', text: t('teams.status.mix', 'Composition') },
    category: { tone: 'danger', text: t('teams.status.category', 'Category') },
  })[status] as { tone: Tone; text: string }

/**
 * Says why an archer of the event is in no team; the screen shows it as a warning beside the name.
 */
export const reasonText = (reason: LooseReason, { t }: Translator): string =>
  ({
    flag: t('teams.reason.flag', 'Team event not ticked'),
    alone: t('teams.reason.alone', 'Alone from their club'),
    noTeam: t('teams.reason.noTeam', 'In no named team'),
  })[reason]

/** Who makes up a team: "2 × RM, RW + 1 × CM". */
export const compositionText = (groups: readonly TeamGroup[], { t }: Translator) =>
  groups
    .map(({ number, classes }) => {
      // A subClass, where there is one, follows a slash, so a category RM with subClass J reads
      // "RM/J".
      const categories = classes.map(
        ({ division, cls, subClass }) =>
          categoryCode({ EnDivision: division, EnClass: cls }) + (subClass && `/${subClass}`),
      )
      // Categories within a group are alternatives that share its number, while groups add up.
      // Without any group the joined text is empty, and the fallback sentence is returned instead.
      return `${number} × ${categories.join(', ')}`
    })
    .join(' + ') || t('teams.noRule', 'No category set for this team event (Ianseo: event classes).')

export function checkText({ code, params = {} }: TeamCheck, { t }: Translator): string {
  // Typed by the engine's codes, so a code added there fails to compile until it has a text here.
  // The entries are functions so that just the requested text is translated. Checks without params
  // get an empty object.
  const texts: Record<TeamCheck['code'], () => string> = {
    EVENT: () => t('teams.check.event', 'Choose a team event.'),
    MODE_CLUB: () =>
      t('teams.check.modeClub', 'This event goes by club: choose how teams are formed above (named teams) first.'),
    NOT_OURS: () => t('teams.check.notOurs', 'This team was not made on this screen: it cannot be edited here.'),
    // The dialog shows this one, EMPTY, and CODE_FORMAT while no code is entered, as information
    // instead of as a mistake.
    NAME: () => t('teams.check.name', 'Give the team a name.'),
    CODE_FORMAT: () => t('teams.check.codeFormat', 'Code: 1 to 10 letters, digits or dashes.'),
    CODE_TAKEN: () => t('teams.check.codeTaken', params, 'The code {code} is already used by a club or a team.'),
    EMPTY: () => t('teams.check.empty', 'Choose the archers of the team.'),
    CATEGORY: () => t('teams.check.category', params, '{name} is not admitted in this team event.'),
    MIX: () => t('teams.check.mix', params, 'Composition to review: {rule}.'),
    // Needs field, event and names in the params: the same club field serves another event, so a
    // change here would show there too.
    FIELD_SHARED: () =>
      t(
        'teams.check.fieldShared',
        params,
        'Club {field} also forms the teams of « {event} » ({names}): saving would change that event too. Use « By club » for that event, or « Named teams (club 3) » for one of the two.',
      ),
    INCOMPLETE: () =>
      t('teams.check.incomplete', params, 'Incomplete team for now: {rule}. It can be saved and completed later.'),
    RESERVE: () => t('teams.check.reserve', params, 'More archers than needed: the {size} best scores count.'),
    INACTIVE: () => t('teams.check.inactive', params, 'Not shooting (status): {names}. They will not count.'),
    FLAG_TEAM: () => t('teams.check.flagTeam', params, '« Team event » will be ticked for {names}.'),
    FLAG_MIXED: () => t('teams.check.flagMixed', params, '« Mixed team » will be ticked for {names}.'),
    MOVED: () => t('teams.check.moved', params, '{name} leaves « {from} ».'),
  }
  // Calls the one entry that belongs to the code.
  return texts[code]()
}
