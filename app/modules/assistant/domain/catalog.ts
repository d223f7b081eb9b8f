/**
 * Lists the tasks of the checklist and the phases they belong to. The tasks are written in a short
 * form, grouped by phase, and then expanded once into full items with their phase, priority and
 * text keys. The checklist evaluates these items against figures and events, and the types of
 * events that can be noted are collected from them too. The order of phases and tasks written here
 * is the order in which they are shown.
 */
export const ASSISTANT_PHASES = [
  { id: 'before', order: 10, offsetDays: -30 },
  { id: 'during', order: 20, offsetDays: 0 },
  { id: 'after', order: 30, offsetDays: 1 },
] as const
/**
 * Derived from the phases above, so a phase added there makes the compiler demand its tasks in
 * GIVEN.
 */
export type PhaseId = (typeof ASSISTANT_PHASES)[number]['id']

/**
 * Each name needs a function of its own in the CHECKS of the checklist, where the Record type
 * demands it.
 */
export type Check =
  | 'hasTournamentIdentity'
  | 'hasResponsibleJudge'
  | 'hasEntries'
  | 'allArchersAssigned'
  | 'hasQualificationScores'
  | 'hasRankedScores'

export interface AssistantItem {
  /**
   * Also the key under which a choice is stored in the browser: once an id changes, earlier ticks
   * no longer reach the item.
   */
  id: string
  phase: PhaseId
  /** When it is due, such as "J-30": thirty days before the competition. */
  timing: string
  /**
   * Decides whether the item counts in the mandatory figures of the summary.
   */
  priority: 'mandatory' | 'optional'
  /** What ticks it by itself: something in the competition, or an event of a type. */
  checkKey?: Check
  /**
   * Compared exactly with the types of the noted events; one such event is enough.
   */
  eventType?: string
  /** What does the task, where there is something of that kind. */
  linkModuleId?: string
  /**
   * The text keys lack the module's prefix: the page puts 'assistant.' before them.
   */
  titleKey: string
  descriptionKey: string
  /** Where it is done. */
  tooltipKey: string
  /** What often goes wrong. */
  warningKey?: string
}

/**
 * The short form of a task. What can be worked out, such as phase and priority, is not written
 * here but added when ASSISTANT_ITEMS is built.
 */
type Given = Pick<AssistantItem, 'id' | 'timing' | 'checkKey' | 'eventType' | 'linkModuleId'> & {
  /** How the keys of its texts begin. */
  texts: string
  /**
   * Left out, the task is mandatory.
   */
  isOptional?: boolean
  /**
   * When set, the item gets a warningKey, and the page shows the text behind it.
   */
  hasWarning?: boolean
}

/**
 * Nothing sorts the tasks by timing later on, so a new one belongs at its place in time.
 */
const GIVEN: Record<PhaseId, readonly Given[]> = {
  before: [
    {
      id: 'tournament.identity.confirmed',
      timing: 'J-30',
      texts: 'items.tournament.identity',
      checkKey: 'hasTournamentIdentity',
    },
    { id: 'rules.trio.locked', timing: 'J-30', texts: 'items.rules.trio', hasWarning: true },
    { id: 'organizer.code.verified', timing: 'J-30', texts: 'items.organizer.code', hasWarning: true },
    {
      id: 'judge.responsible.declared',
      timing: 'J-30',
      texts: 'items.judge.responsible',
      checkKey: 'hasResponsibleJudge',
    },
    { id: 'archers.database.imported', timing: 'J-25', texts: 'items.archers.database.imported' },
    { id: 'target.faces.ordered', timing: 'J-20', texts: 'items.target.faces' },
    { id: 'awards.ordered', timing: 'J-15', texts: 'items.awards', isOptional: true },
    { id: 'entries.imported', timing: 'J-10', texts: 'items.entries.imported', checkKey: 'hasEntries' },
    { id: 'entries.flags.checked', timing: 'J-8', texts: 'items.entries.flags', hasWarning: true },
    {
      id: 'field.assigned',
      timing: 'J-5',
      texts: 'items.field.assigned',
      checkKey: 'allArchersAssigned',
      hasWarning: true,
    },
    { id: 'archers.database.refreshed', timing: 'J-3', texts: 'items.archers.database.refreshed', hasWarning: true },
    { id: 'flags.clubs.downloaded', timing: 'J-3', texts: 'items.flags.clubs', isOptional: true },
    {
      id: 'scorecards.printed',
      timing: 'J-2',
      texts: 'items.scorecards',
      eventType: 'pdf.scorecards.printed',
      linkModuleId: 'prints-adapter',
    },
    { id: 'chronotir.charged', timing: 'J-1', texts: 'items.chronotir', isOptional: true },
    { id: 'backup.created', timing: 'J-1', texts: 'items.backup', eventType: 'backup.created' },
  ],
  during: [
    { id: 'field.installed', timing: 'H-2', texts: 'items.field.installed' },
    { id: 'targets.faced', timing: 'H-1', texts: 'items.targets.faced' },
    { id: 'greffe.ready', timing: 'H-1', texts: 'items.greffe' },
    {
      id: 'qualification.scored',
      timing: 'Live',
      texts: 'items.qualification.scored',
      checkKey: 'hasQualificationScores',
    },
    { id: 'live.published', timing: 'Live', texts: 'items.live', eventType: 'live.enabled', isOptional: true },
  ],
  after: [
    { id: 'results.checked', timing: 'J+0', texts: 'items.results.checked', checkKey: 'hasRankedScores' },
    { id: 'results.classement.typeChecked', timing: 'J+0', texts: 'items.results.classement', hasWarning: true },
    {
      id: 'ffta.export.generated',
      timing: 'J+0',
      texts: 'items.ffta.export',
      eventType: 'export.federal.generated',
      linkModuleId: 'export-ffta',
    },
    {
      id: 'records.checked',
      timing: 'J+1',
      texts: 'items.records',
      eventType: 'record.checked',
      linkModuleId: 'records',
      isOptional: true,
    },
    { id: 'archive.completed', timing: 'J+7', texts: 'items.archive', isOptional: true },
  ],
}

/**
 * Walks the phases in their order, which makes one flat list of 25 items from 'before' to 'after'.
 * For 'awards.ordered', the texts 'items.awards' become the titleKey 'items.awards.title', and
 * isOptional becomes the priority 'optional'. Spreading an undefined hasWarning adds nothing, so
 * such an item has no warningKey at all.
 */
export const ASSISTANT_ITEMS = ASSISTANT_PHASES.flatMap(({ id: phase }) =>
  GIVEN[phase].map(
    ({ texts, isOptional, hasWarning, ...item }): AssistantItem => ({
      ...item,
      phase,
      priority: isOptional ? 'optional' : 'mandatory',
      titleKey: `${texts}.title`,
      descriptionKey: `${texts}.description`,
      tooltipKey: `${texts}.tooltip`,
      ...(hasWarning && { warningKey: `${texts}.warning` }),
    }),
  ),
)

/** What somebody can note as having happened. */
export const EVENT_TYPES = ASSISTANT_ITEMS.flatMap(({ eventType }) => eventType ?? [])
