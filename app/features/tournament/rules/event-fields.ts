/*
 * Describes the form for an event of the tournament's rules, as groups of fields built with the
 * shared field builders. The outer function fixes whether the event is for teams, and the inner
 * one builds the groups from the tournament's state each time it is called. The choices of
 * divisions, classes and sub-classes come from that state, as do the rounds on offer and the
 * special form for run archery. Nothing is read from a stored event or saved here; the result is
 * only a description.
 */
import { numQualifiedByPhase, selectableStartPhases } from '../../../core/engine/finals/phases'
import { STANDARD_TEAM } from '../../../core/engine/rules/event-links'
import { RANKING_MODES } from '../../../core/engine/rules/ranking-modes'
import { RUN_ARCHERY_TYPE } from '../../../core/engine/run-archery/formats'
import type { Translator } from '../../../core/i18n/i18n'
import type { Option } from '../../../core/ui/form/combobox'
import {
  codeField,
  faceChoices,
  type GroupsOf,
  numberOf,
  orderField,
  type RuleField,
  selectOf,
  type Texts,
  textOf,
  tieBreaks,
  yesOrNo,
} from './field-kit'
import { rankingLabel } from './sections'

/** The rounds in which a bracket of that kind may begin. */
function firstRounds(isTeam: boolean, isFrench: boolean, { t }: Translator): Option[] {
  // The rounds of 14 and 7 are offered under French rules only, and only for individual events,
  // since the team list below does not include them.
  const odd = isFrench ? [14, 7] : []
  // Works as a filter, not as the order of the menu: a phase listed here appears only if
  // selectableStartPhases returns it as well.
  const phases = isTeam ? [16, 12, 8, 4, 2] : [64, 48, 32, 24, 16, 8, 4, 2, ...odd]
  // A phase of 2 gets the name of the semi-finals; any other is written as a fraction with the
  // number that qualifies for it, which numQualifiedByPhase supplies.
  const nameOf = (phase: number) =>
    phase === 2
      ? t('tournaments.cockpit.rules.round.semi', 'Semi-finals (4)')
      : t('tournaments.cockpit.rules.round.first', { phase, count: numQualifiedByPhase(phase) }, '1/{phase} ({count})')
  // No finals comes first, with the value 0 that the field below uses as its default. The phases
  // follow in the reverse of the order in which selectableStartPhases gives them. filter returns a
  // new array, so reversing it in place leaves the source list untouched.
  return [
    { value: '0', label: t('tournaments.cockpit.rules.round.none', 'No finals') },
    ...selectableStartPhases()
      .filter((phase) => phases.includes(phase))
      .reverse()
      .map((phase) => ({ value: String(phase), label: nameOf(phase) })),
  ]
}

/**
 * Takes its arguments in two steps so that eventGroups(true) and eventGroups(false) each give a
 * function of the type GroupsOf, which knows nothing of teams.
 */
export const eventGroups =
  (isTeam: boolean): GroupsOf =>
  ({ i18n, state }, isNew) => {
    const { t } = i18n
    // Returns a list of one field or none, to be spread into the group. A tournament without
    // sub-classes, for example, gets no sub-class field instead of one with nothing to choose.
    const codes = (name: string, choices: readonly Option[], texts: Texts): RuleField[] =>
      choices.length ? [{ name, control: 'codes', choices, ...texts }] : []
    // The values are strings, as options require, even where they look like numbers.
    const scoring = [
      { value: '0', label: t('tournaments.cockpit.rules.eventMode.cumulative', 'Cumulative score') },
      { value: '1', label: t('tournaments.cockpit.rules.eventMode.setSystem', 'Set system') },
    ]
    // Used for team events alone; an individual event has no format field. The default set there
    // is 0, the standard format.
    const formats = [
      { value: '0', label: t('tournaments.cockpit.rules.format.standard', 'Standard (brackets / finals)') },
      { value: '5', label: t('tournaments.cockpit.rules.format.roundRobin', 'Round Robin (pool play)') },
    ]
    // The order of the groups is the order in the form, and the race variant at the end depends on
    // the first two being identity and participants. The code field is spread because it is absent
    // for a stored event. Team events get two more participant fields, the team size, starting at
    // STANDARD_TEAM, and the format. An empty local rule counts as French when the first rounds
    // are chosen, just as FR does. Fields given a value start a new event with it; the others,
    // such as match scoring, start without a default.
    const groups: ReturnType<GroupsOf> = [
      {
        title: t('tournaments.cockpit.rules.group.eventIdentity', 'Event identity'),
        fields: [
          ...codeField(
            isNew,
            'EvCode',
            10,
            { label: t('tournaments.cockpit.rules.field.eventCode', 'Event code') },
            i18n,
          ),
          textOf(
            'EvEventName',
            {
              label: t('tournaments.cockpit.rules.field.eventName', 'Event name'),
              hint: t('tournaments.cockpit.rules.help.eventName', 'Visible name in rankings and finals.'),
            },
            64,
          ),
          selectOf('EvIsPara', yesOrNo(i18n), {
            label: t('tournaments.cockpit.rules.field.paraEvent', 'Para event'),
            value: '0',
          }),
          orderField('EvProgr', i18n),
        ],
      },
      {
        title: t('tournaments.cockpit.rules.group.participants', 'Participants'),
        fields: [
          ...codes(
            'MarwenDivisions',
            state.divisions.map(({ DivId, DivDescription }) => ({ value: DivId, label: DivDescription })),
            { label: t('tournaments.cockpit.rules.field.eventDivisions', 'Divisions in this event') },
          ),
          ...codes(
            'MarwenClasses',
            state.classes.map(({ ClId, ClDescription }) => ({ value: ClId, label: ClDescription })),
            { label: t('tournaments.cockpit.rules.field.eventClasses', 'Classes in this event') },
          ),
          ...codes(
            'MarwenSubClasses',
            state.sub_class.map(({ ScId, ScDescription }) => ({ value: ScId, label: ScDescription })),
            {
              label: t('tournaments.cockpit.rules.field.eventSubClasses', 'Sub-classes in this event'),
              hint: t('tournaments.cockpit.rules.help.eventSubClasses', 'None chosen means that all take part.'),
            },
          ),
          ...(isTeam
            ? [
                numberOf('MarwenTeamSize', {
                  label: t('tournaments.cockpit.rules.field.teamSize', 'Archers per team'),
                  hint: t('tournaments.cockpit.rules.help.teamSize', 'Usually 3 for a standard team event.'),
                  value: String(STANDARD_TEAM),
                }),
                selectOf('EvElimType', formats, {
                  label: t('tournaments.cockpit.rules.field.format', 'Format'),
                  hint: t(
                    'tournaments.cockpit.rules.help.format',
                    'Round Robin splits this event into groups where every team plays every other team once - configure groups and score it from the Round Robin page.',
                  ),
                  value: '0',
                }),
              ]
            : []),
        ],
      },
      {
        title: t('tournaments.cockpit.rules.group.finals', 'Finals and rankings'),
        fields: [
          selectOf('EvFinalFirstPhase', firstRounds(isTeam, ['', 'FR'].includes(state.tournament.ToLocRule), i18n), {
            label: t('tournaments.cockpit.rules.field.firstFinalRound', 'First finals round'),
            value: '0',
          }),
          numberOf('EvNumQualified', {
            label: t('tournaments.cockpit.rules.field.qualifiedCount', 'Qualified archers or teams'),
          }),
          selectOf('EvMatchMode', scoring, {
            label: t('tournaments.cockpit.rules.field.matchScoring', 'Match scoring'),
          }),
          selectOf(
            'MarwenRankingMode',
            RANKING_MODES.map((mode) => ({ value: mode, label: rankingLabel(mode, i18n) })),
            {
              label: t('tournaments.cockpit.rules.field.rankingDetermination', 'Places told apart'),
              hint: t(
                'tournaments.cockpit.rules.help.rankingDetermination',
                'Marwen creates and hides the technical ranking events needed by Ianseo.',
              ),
              value: 'podium',
            },
          ),
        ],
      },
      {
        title: t('tournaments.cockpit.rules.group.targetSetup', 'Target setup'),
        fields: [
          textOf(
            'EvDistance',
            {
              label: t('tournaments.cockpit.rules.field.finalDistance', 'Finals distance'),
              hint: t(
                'tournaments.cockpit.rules.help.finalDistance',
                'Distance in meters when finals use a dedicated distance.',
              ),
            },
            10,
          ),
          selectOf('EvFinalTargetType', faceChoices(i18n), {
            label: t('tournaments.cockpit.rules.field.finalTargetType', 'Finals target type'),
          }),
          numberOf('EvTargetSize', {
            label: t('tournaments.cockpit.rules.field.finalTargetSize', 'Finals target size'),
            hint: t('tournaments.cockpit.rules.help.targetSize', 'Diameter in centimeters when applicable.'),
          }),
        ],
      },
      {
        title: t('tournaments.cockpit.rules.group.qualRanking', 'Qualification ranking'),
        fields: [
          numberOf('EvQualBestOfDistances', {
            label: t('tournaments.cockpit.rules.field.bestOfDistances', 'Count only the best distances'),
            hint: t(
              'tournaments.cockpit.rules.help.bestOfDistances',
              'Number of best distances added up for the ranking; 0 = all of them.',
            ),
          }),
          selectOf('EvCheckGolds', yesOrNo(i18n), {
            label: t('tournaments.cockpit.rules.field.checkGolds', 'Ties settled by the 1st tie-break'),
          }),
          selectOf('EvCheckXNines', yesOrNo(i18n), {
            label: t('tournaments.cockpit.rules.field.checkXNines', 'Then by the 2nd tie-break'),
          }),
        ],
      },
      tieBreaks('Ev', i18n),
    ]
    // For run archery the finals, target setup, qualification ranking and tie-breaks all drop out.
    // Two columns are used again with another meaning: EvTargetSize, elsewhere a diameter in
    // centimeters, holds the running loop in meters, and EvDistance, elsewhere the finals
    // distance, holds the penalty loop. Code that reads either column therefore has to know the
    // type of the tournament. A group inserted before the participants would shift the slice and
    // push them out of the race form.
    if (state.tournament.ToType !== RUN_ARCHERY_TYPE) return groups
    // A race keeps its phases and its loops where other events have a bracket and a face.
    return [
      ...groups.slice(0, 2),
      {
        title: t('tournaments.cockpit.rules.group.race', 'Race'),
        fields: [
          numberOf('EvTargetSize', { label: t('tournaments.cockpit.rules.field.runningLoop', 'Running loop (m)') }),
          textOf('EvDistance', { label: t('tournaments.cockpit.rules.field.penaltyLoop', 'Penalty loop (m)') }, 10),
        ],
      },
    ]
  }
