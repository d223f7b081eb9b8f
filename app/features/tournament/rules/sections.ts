/*
 * Turns the stored rows of a competition into the layers, sections and items that the rules view
 * draws. `buildRuleLayers` is the entry: it gathers the main events, settles once whether the
 * competition is a run-archery race, and maps each table to items with an id, a label and a short
 * detail. Items keep a reference to their stored row, so that a dialog can work from it. Nothing
 * is kept between calls: a result shows the state at the time of its call, and callers build it
 * again after a change.
 */
import type { EventsRow } from '../../../core/db/schema'
import { DISTANCES } from '../../../core/db/schema/columns'
import { type MainEvent, mainEventsOf } from '../../../core/engine/rules/main-events'
import type { RankingMode } from '../../../core/engine/rules/ranking-modes'
import { disciplineForIanseoType } from '../../../core/engine/rules/rule-definitions'
import type { RuleKind } from '../../../core/engine/rules/rule-kinds'
import { RUN_ARCHERY_TYPE } from '../../../core/engine/run-archery/formats'
import type { Translator } from '../../../core/i18n/i18n'
import type { TournamentViewModel } from '../tournament.vm'

/** One item of the rules, as a chip shows it. */
export interface RuleItem {
  /**
   * Text also for numeric keys, because the view finds an item by comparing this with a data
   * attribute. The lookup takes the first match, so it has to be unique within its section.
   */
  id: string
  label: string
  /**
   * Short facts joined by a middle dot; those that a row lacks are left out.
   */
  detail: string
  /** Its row, as it is stored. */
  row: object
  /**
   * Set for the items of the two event sections alone; `row` is then the row of the main event.
   */
  event?: MainEvent
}

/**
 * A section is present even when it has no items, so that something can be added to it.
 */
export interface RuleSection {
  /**
   * Also serves as the key in the view's data attributes and heading ids, so no two sections may
   * share one.
   */
  kind: RuleKind
  title: string
  hint: string
  items: RuleItem[]
}

/**
 * The view numbers the layers by their place in the array, so moving one changes its number on the
 * screen.
 */
export interface RuleLayer {
  id: string
  title: string
  subtitle: string
  sections: RuleSection[]
}

/**
 * Drops every falsy part, which lets callers write `condition && text`. For example, 'A', false
 * and '70 m' become "A · 70 m"; no parts left give an empty text, on which some callers fall back
 * to another one.
 */
const joined = (...parts: unknown[]) => parts.filter(Boolean).join(' · ')

/** The distances that the competition shoots. */
export const distancesOf = ({ ToNumDist }: { ToNumDist: number }) =>
  [...DISTANCES].slice(0, Math.min(8, Math.max(1, ToNumDist)))

/**
 * Builds the labels at each call, so that they are in the language of the translator passed in.
 */
export const rankingLabel = (mode: RankingMode, { t }: Translator) =>
  ({
    podium: t('tournaments.cockpit.rules.ranking.podium', 'Podium'),
    top8: t('tournaments.cockpit.rules.ranking.top8', 'Top 8'),
    top16: t('tournaments.cockpit.rules.ranking.top16', 'Top 16'),
    top32: t('tournaments.cockpit.rules.ranking.top32', 'Top 32'),
    full: t('tournaments.cockpit.rules.ranking.full', 'Full ranking'),
  })[mode]

/**
 * Unisex is stored as -1, hence the computed key. Another number gives undefined, which `joined`
 * leaves out of the detail.
 */
const sexLetter = (sex: number, { t }: Translator) =>
  ({
    0: t('tournaments.sex.maleShort', 'M'),
    1: t('tournaments.sex.femaleShort', 'F'),
    [-1]: t('tournaments.sex.unisexShort', 'U'),
  })[sex]

/**
 * A race reads the same columns differently from other events: `EvFinEnds` 3 and `EvTargetSize`
 * 400 become "3 × 400 m", whereas `eventItem` shows the size in centimetres.
 */
function raceItem(main: MainEvent): RuleItem {
  const { EvCode, EvEventName, EvFinEnds, EvTargetSize }: EventsRow = main.event
  const detail = joined(EvCode, `${EvFinEnds} × ${EvTargetSize} m`)
  // An event without a name is labelled by its code, which then stands in the detail too.
  return { id: EvCode, label: EvEventName || EvCode, detail, row: main.event, event: main }
}

/**
 * Each part of the detail appears where it says something: the ranking needs at least one event
 * below the main one, and the numbers must be above 0. With code X, 32 qualified, nothing below,
 * distance "70" and size 122 it reads "X · 32 qualified · 70 m · 122 cm". The distance is stored
 * as text; an empty one parses to NaN, fails the comparison and is left out.
 */
function eventItem(main: MainEvent, i18n: Translator): RuleItem {
  const { EvCode, EvEventName, EvNumQualified, EvDistance, EvTargetSize }: EventsRow = main.event
  return {
    id: EvCode,
    label: EvEventName || EvCode,
    detail: joined(
      EvCode,
      EvNumQualified > 0 &&
        i18n.t('tournaments.cockpit.rules.qualified', { count: EvNumQualified }, '{count} qualified'),
      main.below.length > 0 && rankingLabel(main.mode, i18n),
      Number.parseInt(EvDistance, 10) > 0 && `${Number.parseInt(EvDistance, 10)} m`,
      EvTargetSize > 0 && `${EvTargetSize} cm`,
    ),
    row: main.event,
    event: main,
  }
}

/** What the competition is, in plain words. */
export function typeLabel({ ToType, ToTypeName }: { ToType: number; ToTypeName: string }, { t }: Translator): string {
  // A type that belongs to no discipline falls back to its stored name. The hyphen in
  // "run-archery" is replaced because the translation key is written "runArchery"; the other
  // disciplines are used in their keys as they are.
  const discipline = disciplineForIanseoType(ToType)
  return discipline
    ? t(`competition.discipline.${discipline === 'run-archery' ? 'runArchery' : discipline}`)
    : ToTypeName
}

/** A competition's rules from its type to its events, in four layers. */
export function buildRuleLayers({ state, i18n }: TournamentViewModel): RuleLayer[] {
  const { t } = i18n
  const { tournament, divisions, classes, sub_class, tournament_distances, target_faces, events, event_class } = state
  // Both event sections are filtered from this one list by `EvTeamEvent`, so a main event lands in
  // exactly one of them.
  const main = mainEventsOf(events, event_class)
  // Decided by the type of the whole competition, so all its events are described in the same way.
  const isRace = tournament.ToType === RUN_ARCHERY_TYPE
  const itemOf = (event: MainEvent) => (isRace ? raceItem(event) : eventItem(event, i18n))
  // Limits which columns the distance and target face items read. The number is clamped to 1 to 8:
  // a stored 0 still gives one distance, and 12 gives eight.
  const distances = distancesOf(tournament)
  // Reads a column whose name is put together at run time, such as `Td1` or `TfW2`, which the row
  // types cannot express. Null or a missing column becomes an empty text. For a face with `TfW1`
  // 122 and `TfW2` 0 over two distances, the zero is dropped and the detail is "122 cm"; with no
  // diameter at all, it falls back to the classes and then to the pattern.
  const text = (row: object, column: string) => String((row as Record<string, unknown>)[column] ?? '')

  // The four layers and their sections are fixed; only the items depend on the state. The view's
  // lookup by kind relies on this.
  return [
    {
      id: 'typology',
      title: t('tournaments.cockpit.rules.layer.typology.title', 'Type of competition'),
      subtitle: t(
        'tournaments.cockpit.rules.layer.typology.subtitle',
        'The base: format, distances, arrows, tie-breaks',
      ),
      sections: [
        {
          kind: 'tournament-type',
          title: t('tournaments.cockpit.rules.section.tournamentType', 'Tournament type'),
          hint: t('tournaments.cockpit.rules.section.tournamentTypeHint', 'Main Ianseo competition format.'),
          items: [
            {
              id: 'tournament-type',
              label: typeLabel(tournament, i18n),
              detail: joined(
                tournament.ToLocRule,
                tournament.ToTypeName.replace('Type_', ''),
                tournament.ToTypeSubRule,
              ),
              row: tournament,
            },
          ],
        },
      ],
    },
    {
      id: 'participants',
      title: t('tournaments.cockpit.rules.layer.participants.title', 'Participants'),
      subtitle: t('tournaments.cockpit.rules.layer.participants.subtitle', 'Divisions and classes that may compete'),
      sections: [
        {
          kind: 'division',
          title: t('tournaments.cockpit.rules.section.divisions', 'Divisions'),
          hint: t('tournaments.cockpit.rules.section.divisionsHint', 'Bow divisions available in the competition.'),
          items: divisions.map((row) => ({ id: row.DivId, label: row.DivDescription, detail: row.DivId, row })),
        },
        {
          kind: 'class',
          title: t('tournaments.cockpit.rules.section.classes', 'Classes'),
          hint: t('tournaments.cockpit.rules.section.classesHint', 'Age and gender classes.'),
          items: classes.map((row) => ({
            id: row.ClId,
            label: row.ClDescription,
            detail: joined(row.ClId, sexLetter(row.ClSex, i18n)),
            row,
          })),
        },
        {
          kind: 'sub-class',
          title: t('tournaments.cockpit.rules.section.subClasses', 'Sub-classes'),
          hint: t(
            'tournaments.cockpit.rules.section.subClassesHint',
            'Optional regional sub-divisions within a class, used by some federations.',
          ),
          items: sub_class.map((row) => ({ id: row.ScId, label: row.ScDescription, detail: row.ScId, row })),
        },
      ],
    },
    {
      id: 'shooting',
      title: t('tournaments.cockpit.rules.layer.shooting.title', 'Shooting'),
      subtitle: t('tournaments.cockpit.rules.layer.shooting.subtitle', 'Distances and target faces by category'),
      sections: [
        {
          kind: 'distance',
          title: t('tournaments.cockpit.rules.section.distances', 'Distances'),
          hint: t(
            'tournaments.cockpit.rules.section.distancesHint',
            'Distance rules applied to division/class filters.',
          ),
          items: tournament_distances.map((row) => ({
            id: row.TdClasses,
            label:
              row.TdClasses === '%' ? t('tournaments.cockpit.rules.allCategories', 'All categories') : row.TdClasses,
            detail:
              joined(...distances.map((distance) => text(row, `Td${distance}`))) ||
              t('tournaments.cockpit.rules.defaultDistanceNames', 'Default distance names'),
            row,
          })),
        },
        {
          kind: 'target-face',
          title: t('tournaments.cockpit.rules.section.targetFaces', 'Target faces'),
          hint: t('tournaments.cockpit.rules.section.targetFacesHint', 'Target face rules used by Ianseo.'),
          items: target_faces.map((row) => ({
            id: String(row.TfId),
            label: row.TfName || row.TfClasses || `#${row.TfId}`,
            detail:
              joined(
                ...distances
                  .map((distance) => Number(text(row, `TfW${distance}`)))
                  .map((diameter) => diameter > 0 && `${diameter} cm`),
              ) ||
              row.TfClasses ||
              row.TfRegExp,
            row,
          })),
        },
      ],
    },
    {
      id: 'events',
      title: t('tournaments.cockpit.rules.layer.events.title', 'Events'),
      subtitle: t('tournaments.cockpit.rules.layer.events.subtitle', 'What the archers compete for'),
      sections: [
        {
          kind: 'individual-event',
          title: t('tournaments.cockpit.rules.section.individualEvents', 'Individual events'),
          hint: t('tournaments.cockpit.rules.section.individualEventsHint', 'Individual final and ranking events.'),
          items: main.filter(({ event }) => !event.EvTeamEvent).map(itemOf),
        },
        {
          kind: 'team-event',
          title: t('tournaments.cockpit.rules.section.teamEvents', 'Team events'),
          hint: t('tournaments.cockpit.rules.section.teamEventsHint', 'Team final and ranking events.'),
          items: main.filter(({ event }) => event.EvTeamEvent).map(itemOf),
        },
      ],
    },
  ]
}
