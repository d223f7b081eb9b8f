/*
 * Holds the achievements that can be reached, written briefly as items and unfolded into one entry
 * a level. An item counts either a metric or events of one type. Items with tiers become several
 * achievements that share their texts; the others become one. The unfolding runs once on loading,
 * and both the achievements and the types of events that can be noted come from the same items.
 */
import type { Metric } from './metrics'

/**
 * The order matters: the position of a number in tiers picks the level here, so an item can have
 * three tiers at most.
 */
const LEVELS = ['bronze', 'silver', 'gold'] as const
type Level = (typeof LEVELS)[number]

interface Counted {
  id: string
  category: string
  /** What is counted: something in the competitions, or events of a type. */
  metric?: Metric
  /**
   * Has to equal the type of the noted events exactly, as they are matched by it.
   */
  eventType?: string
}

interface Item extends Counted {
  /** The part of its texts' keys that differs. */
  text: string
  /** What bronze, silver and gold take; else there is one level. */
  tiers?: number[]
  /**
   * Level and target apply only to an item without tiers; left out, they are bronze and 1.
   */
  level?: Level
  target?: number
}

export interface Achievement extends Counted {
  titleKey: string
  descriptionKey: string
  level: Level
  target: number
  /**
   * Set only on achievements that come from tiers, even when there is just one tier.
   */
  isTiered?: boolean
  /** 1 to 3, from bronze to gold. */
  tier?: number
}

/**
 * The order of the items is also that of the achievements, the categories and the buttons for
 * events. The page groups levels by the key of their title, so two items with the same text would
 * merge into one card.
 */
const ITEMS: readonly Item[] = [
  {
    id: 'competitions.total',
    category: 'setup',
    metric: 'tournamentCount',
    text: 'totalCompetitions',
    tiers: [1, 10, 25],
  },
  {
    id: 'annual.competition.2026',
    category: 'annual',
    metric: 'tournamentCount2026',
    text: 'annualCompetition2026',
    tiers: [1],
  },
  {
    id: 'entries.perCompetition',
    category: 'registration',
    metric: 'maxEntriesInTournament',
    text: 'entriesPerCompetition',
    tiers: [10, 50, 100],
  },
  {
    id: 'entries.total',
    category: 'registration',
    metric: 'totalEntryCount',
    text: 'totalEntries',
    tiers: [100, 500, 1000],
  },
  {
    id: 'assigned.total',
    category: 'field',
    metric: 'assignedEntryCount',
    text: 'assignedTotal',
    tiers: [1, 100, 500],
  },
  {
    id: 'field.plan.complete',
    category: 'field',
    metric: 'completedFieldPlanCount',
    text: 'fieldPlanComplete',
    level: 'silver',
  },
  { id: 'scores.total', category: 'results', metric: 'scoredEntryCount', text: 'scoresTotal', tiers: [1, 100, 500] },
  {
    id: 'multi.session',
    category: 'setup',
    metric: 'multiSessionTournamentCount',
    text: 'multiSession',
    level: 'silver',
  },
  {
    id: 'all.divisions',
    category: 'competition',
    metric: 'maxDivisionCount',
    text: 'allDivisions',
    level: 'gold',
    target: 3,
  },
  {
    id: 'different.club.count',
    category: 'registration',
    metric: 'maxClubCount',
    text: 'clubCount',
    tiers: [5, 15, 30],
  },
  {
    id: 'export.federal',
    category: 'exports',
    eventType: 'export.federal.generated',
    text: 'exportFederal',
    level: 'bronze',
  },
  { id: 'pdf.generated', category: 'exports', eventType: 'pdf.generated', text: 'pdfGenerated', level: 'bronze' },
  { id: 'record.witnessed', category: 'records', eventType: 'record.broken', text: 'recordWitnessed', level: 'gold' },
  {
    id: 'finals.individual',
    category: 'finals',
    eventType: 'finals.individual.started',
    text: 'individualFinals',
    level: 'silver',
  },
  { id: 'finals.team', category: 'finals', eventType: 'finals.team.started', text: 'teamFinals', level: 'gold' },
  { id: 'live.enabled', category: 'live', eventType: 'live.enabled', text: 'liveEnabled', level: 'gold' },
  { id: 'backup.created', category: 'safety', eventType: 'backup.created', text: 'backupCreated', level: 'bronze' },
  {
    id: 'restore.completed',
    category: 'safety',
    eventType: 'backup.restored',
    text: 'restoreCompleted',
    level: 'silver',
  },
  {
    id: 'mobile.scoring',
    category: 'mobile',
    eventType: 'mobile.scoring.enabled',
    text: 'mobileScoring',
    level: 'gold',
  },
  {
    id: 'sponsors.configured',
    category: 'live',
    eventType: 'sponsors.configured',
    text: 'sponsorsConfigured',
    level: 'silver',
  },
]

/**
 * Takes text and tiers out of the item, since an achievement carries only the keys made from them.
 * What is left, such as the id, category and metric, passes on unchanged.
 */
function achievementsOf({ text, tiers, level = 'bronze', target = 1, ...counted }: Item): Achievement[] {
  const achievement = {
    ...counted,
    titleKey: `catalog.${text}.title`,
    descriptionKey: `catalog.${text}.description`,
    level,
    target,
  }
  // Without tiers the id stays as it is written, with no target added.
  if (!tiers) return [achievement]
  // The target becomes part of the id: competitions.total with 1, 10 and 25 gives
  // competitions.total.1 in bronze, competitions.total.10 in silver and competitions.total.25 in
  // gold. Changing a number in tiers therefore changes the id too.
  return tiers.map((target, step) => ({
    ...achievement,
    id: `${counted.id}.${target}`,
    level: LEVELS[step]!,
    target,
    tier: step + 1,
    isTiered: true,
  }))
}

/** One a level. */
export const ACHIEVEMENT_CATALOG = ITEMS.flatMap(achievementsOf)

/** What somebody can note as having happened. */
export const EVENT_TYPES = ITEMS.flatMap(({ eventType }) => eventType ?? [])
