/*
 * Turns a session into the segments of its field plan: runs of neighbouring targets with equal
 * distance, category and face. Control starts in buildSessionPlanModel, which parses the
 * organiser's saved string in custom mode and infers segments from the archers if that yields
 * none. Inference groups archers by target, labels each of them, joins the texts that differ and
 * merges equal neighbours. Target 0 means no target, and both the parser and the grouping of
 * archers stop at LAST_TARGET.
 */
import { groupBy } from '../../collections'
import { folded } from '../../db/folded'
import type { EntriesRow, SessionRow } from '../../db/schema'
import { distancesFor, metresOf } from '../../engine/rules/category-distances'
import { LAST_TARGET } from '../../engine/sessions/session-places'
import type { Orientation } from '../description'
import type { ArcherRow, PdfContext } from '../pdf-context'
import { getSessionLabel } from './row-labels'

/** What stands on a target; each text is empty where nothing is known of it. */
export interface PlanLabels {
  distanceLabel: string
  categoryLabel: string
  faceLabel: string
}

/** Neighbouring targets on which the same stands. */
export interface PlanSegment extends PlanLabels {
  start: number
  end: number
  /** Written by the organiser; other segments follow from where the archers stand. */
  sourceKind?: 'custom'
}

/** A session's plan as its page shows it. */
export interface SessionPlanModel {
  sessionLabel: string
  sourceLabel: string
  firstTarget: number
  /**
   * Counted from firstTarget to the last target of the plan, gaps included.
   */
  targetCount: number
  note: string
  orientation: Orientation
  segments: PlanSegment[]
}

export type SourceMode = 'auto' | 'custom'

/** Equal for targets on which the same stands. */
export const buildColorKey = ({ distanceLabel, categoryLabel, faceLabel }: PlanLabels) =>
  [distanceLabel, categoryLabel, faceLabel].join('|')

const onlyDigits = (text: string) => /^\d+$/.test(text)

/**
 * A bare number gets its unit, so "70" becomes "70m", while "122 cm" and an empty text pass
 * unchanged.
 */
const normalizeDistanceLabel = (text: string) => (onlyDigits(text) ? `${text}m` : text)
const normalizeCustomFaceLabel = (text: string) => (onlyDigits(text) ? `Face ${text}` : text)
const normalizeCustomCategoryLabel = (text: string) => (text === 'Mixed' ? '' : text)

/** Letters around the digits mean nothing. */
const readTarget = (text: string) => Number(text.replaceAll(/\D/g, ''))

/**
 * Gives a list of one segment or none, so that flatMap drops unreadable pieces without failing the
 * rest of the plan.
 */
function readSegment(piece: string): PlanSegment[] {
  // Fields that are left out become empty texts, so "1-10@70" has no category and no face.
  const [range = '', distance = '', category = '', face = ''] = piece.split('@').map((field) => field.trim())
  const [from = '', to = ''] = range.split('-')
  const start = readTarget(from)
  // A piece without a second number covers one target: "7" gives 7 to 7.
  const end = readTarget(to.trim() || from)
  // A text without digits reads as 0, so "x@18" and "-4@18" are dropped here along with a start of
  // 0. A start beyond LAST_TARGET is dropped too, whereas an end beyond it is cut back below.
  if (!start || !end || start > LAST_TARGET) return []
  const labels = {
    distanceLabel: normalizeDistanceLabel(distance),
    categoryLabel: normalizeCustomCategoryLabel(category),
    faceLabel: normalizeCustomFaceLabel(face),
  }
  return [{ start, end: Math.min(end, LAST_TARGET), ...labels, sourceKind: 'custom' }]
}

/** The plan that an organiser saved, as in "1-10@70@@122 cm,11-20@50". Of pieces that overlap, the later one gives way. */
export function parseCustomSegments(plan: string): PlanSegment[] {
  const pieces = plan.split(',').flatMap(readSegment)
  // The highest target taken so far. It works only because the pieces are visited by rising start;
  // of two with the same start, the one written first comes first, as the sort is stable.
  let covered = 0
  return pieces
    .sort((one, other) => one.start - other.start)
    .flatMap((segment) => {
      // With "11-20,1-12,3-5" the order is 1-12, 3-5, 11-20. After the first, covered is 12, so
      // both others would start at 13: 3-5 has nothing left and goes, while 11-20 stays as 13-20.
      const start = Math.max(segment.start, covered + 1)
      covered = Math.max(covered, segment.end)
      return start > segment.start && start > segment.end ? [] : [{ ...segment, start }]
    })
}

/** The session's saved plan: that of its first distance. */
export const resolveSessionDiTargets = ({ distanceInfo }: PdfContext, session: number) =>
  distanceInfo
    .find(
      ({ DiSession, DiType, DiDistance }) =>
        DiSession === session && (DiType.trim() || 'Q') === 'Q' && (DiDistance || 1) === 1,
    )
    ?.DiTargets.trim() ?? ''

/**
 * Indexed by EnSex: 0 gives M and 1 gives W. Another value gives undefined, which the filter below
 * removes from the label.
 */
const SEXES = ['M', 'W']
const buildAutoCategoryLabel = ({ EnDivision, EnClass, EnSex }: EntriesRow) =>
  [EnDivision.trim(), EnClass.trim(), SEXES[EnSex]].filter(Boolean).join(' ')

type PlanEvent = PdfContext['events'][number]
/**
 * Keys are folded both when the map is filled and when it is read; changing one side alone would
 * make lookups miss.
 */
const categoryKey = (...codes: string[]) => codes.map(folded).join('|')

/** The individual events by the categories that shoot them. */
export function buildQualificationEventMap({ eventClass, events }: PdfContext): Map<string, PlanEvent> {
  const individual = events.filter(({ EvTeamEvent }) => !EvTeamEvent)
  const found = new Map<string, PlanEvent>()
  for (const { EcCode, EcTeamEvent, EcDivision, EcClass, EcSubClass } of eventClass) {
    const key = categoryKey(EcDivision, EcClass, EcSubClass)
    // Rows for team events are passed over, and the event's code is compared in folded form as
    // well.
    const event = EcTeamEvent ? undefined : individual.find(({ EvCode }) => folded(EvCode) === folded(EcCode))
    // The first event found for a category stays; later rows for the same key do not replace it.
    if (event && !found.has(key)) found.set(key, event)
  }
  return found
}

const resolveQualificationEventMeta = (
  { EnDivision, EnClass, EnSubClass }: EntriesRow,
  events: ReadonlyMap<string, PlanEvent>,
) => events.get(categoryKey(EnDivision, EnClass, EnSubClass)) ?? events.get(categoryKey(EnDivision, EnClass, ''))

/** The face of an archer, else one as large as his event asks for. */
function resolveAutoFaceLabel({ EnTargetFace }: EntriesRow, event: PlanEvent | undefined, { targetFaces }: PdfContext) {
  // Faces without a name are left out first, so an archer whose face is nameless falls through to
  // the size of his event.
  const names = targetFaces.filter(({ TfName }) => TfName.trim())
  // If several named faces share the id, the last one counts.
  const own = names.findLast(({ TfId }) => TfId === EnTargetFace)
  if (own) return own.TfName.trim()
  const size = event?.EvTargetSize ? String(event.EvTargetSize) : ''
  // With a size of 40, the first name containing "40" is taken, or "40 cm" if there is none.
  // Without a size the result is the empty text.
  return size && (names.find(({ TfName }) => TfName.includes(size))?.TfName.trim() ?? `${size} cm`)
}

/** Answers what an archer's target says of him. */
function createLabeller(context: PdfContext) {
  // Built once for each labeller and kept in the closure, so the events are not searched again for
  // every archer.
  const events = buildQualificationEventMap(context)
  return (archer: ArcherRow): PlanLabels => {
    const event = resolveQualificationEventMeta(archer, events)
    const rule = distancesFor(context.tournamentDistances, archer.EnDivision, archer.EnClass)
    // The category's own rule goes first, then the distance of the event, then nothing. The ??
    // passes on only for null or undefined.
    const distance = (rule && metresOf(rule, 1)) ?? event?.EvDistance ?? ''
    return {
      distanceLabel: normalizeDistanceLabel(String(distance).trim()),
      categoryLabel: buildAutoCategoryLabel(archer),
      faceLabel: resolveAutoFaceLabel(archer, event, context),
    }
  }
}

/** The texts that differ, in the order in which they were met. */
const joinHomogeneousSet = (texts: readonly string[]) => [...new Set(texts.filter(Boolean))].join(' / ')

/** Runs of targets on which the same stands. */
export function mergeContiguousSegments(targets: readonly (PlanLabels & { target: number })[]): PlanSegment[] {
  const segments: PlanSegment[] = []
  // Sorts a copy and leaves the caller's list alone. Each target must occur once, since a repeated
  // number would not continue the run and would open a second segment.
  for (const { target, ...labels } of targets.toSorted((one, other) => one.target - other.target)) {
    const last = segments.at(-1)
    // Both conditions matter: targets 1, 2 and 4 with equal labels give 1-2 and 4-4, because a gap
    // ends a run just as a different label does.
    if (last?.end === target - 1 && buildColorKey(last) === buildColorKey(labels)) last.end = target
    else segments.push({ start: target, end: target, ...labels })
  }
  return segments
}

/**
 * A first target of 0 counts as 1. From 21 with three targets this gives 21, 22 and 23.
 */
const targetsOf = ({ SesFirstTarget, SesTar4Session }: SessionRow) =>
  Array.from({ length: SesTar4Session }, (_, index) => (SesFirstTarget || 1) + index)

/** The plan that follows from where the session's archers stand. */
export function inferAutoSegments(context: PdfContext, session: SessionRow): PlanSegment[] {
  const labelsOf = createLabeller(context)
  const archers = groupBy(
    context.archers.filter(
      ({ QuSession, QuTarget }) => QuSession === session.SesOrder && QuTarget && QuTarget <= LAST_TARGET,
    ),
    ({ QuTarget }) => QuTarget,
  )
  // The set keeps the session's empty targets and adds those outside its range where archers
  // stand, each number once as the merge needs.
  const targets = new Set([...targetsOf(session), ...archers.keys()])
  return mergeContiguousSegments(
    [...targets].map((target) => {
      // A target without archers gets three empty texts, so neighbouring empty targets merge into
      // one blank segment. Archers shooting 70m and 50m on one target give "70m / 50m".
      const labels = (archers.get(target) ?? []).map(labelsOf)
      const join = (name: keyof PlanLabels) => joinHomogeneousSet(labels.map((each) => each[name]))
      return {
        target,
        distanceLabel: join('distanceLabel'),
        categoryLabel: join('categoryLabel'),
        faceLabel: join('faceLabel'),
      }
    }),
  )
}

export function buildSessionPlanModel(
  context: PdfContext,
  session: SessionRow,
  sourceMode: SourceMode,
): SessionPlanModel {
  const { labels } = context
  // In auto mode the saved plan is not even read. An empty list here stands for both that case and
  // a plan with no usable piece, so the note below has to look at sourceMode again.
  const custom = sourceMode === 'custom' ? parseCustomSegments(resolveSessionDiTargets(context, session.SesOrder)) : []
  const segments = custom.length ? custom : inferAutoSegments(context, session)
  // The ends of the segments count too, as a custom plan may reach beyond the session's own
  // targets.
  const targets = [...targetsOf(session), ...segments.flatMap(({ start, end }) => [start, end])]
  // Without targets, Math.min would give Infinity, hence the fixed values of 1 and 0. For targets
  // 21 to 80 the count is 80 - 21 + 1 = 60.
  const firstTarget = targets.length ? Math.min(...targets) : 1
  const targetCount = targets.length ? Math.max(...targets) - firstTarget + 1 : 0
  return {
    sessionLabel: getSessionLabel(session, labels),
    sourceLabel: custom.length ? labels.fieldSourceCustom : labels.fieldSourceAuto,
    firstTarget,
    targetCount,
    note: sourceMode === 'custom' && !custom.length ? labels.fieldCustomFallback : '',
    orientation: targetCount > 15 ? 'landscape' : 'portrait',
    segments,
  }
}
