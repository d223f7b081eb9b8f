import { groupBy } from '../../core/collections'
import type { DistanceInformationRow, EventsRow, TargetFacesRow, TargetsRow, TournamentRow } from '../../core/db/schema'
import type { Distance } from '../../core/engine/ranking/distances'
import { arrowColumns, type CardRules, changeCard, totalsOf } from '../../core/engine/results/score-card'
import type { ArrowsChange, ScoreChange } from '../../core/engine/results/score-change'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import { cardLayout, countingLetters, scoreLimits } from '../../core/engine/scoring/distance-rules'
import { changeArrows } from '../../core/engine/scoring/placed-arrows'
import type { Save } from '../../core/services/save'
import type { SaveService } from '../../core/services/save.service'

/** What decides about an archer's card. */
export interface ScoringRules {
  tournament: Pick<TournamentRow, 'ToId' | 'ToMaxDistScore' | 'ToGoldsChars' | 'ToXNineChars'>
  distance_info: readonly DistanceInformationRow[]
  events: readonly EventsRow[]
  target_faces: readonly TargetFacesRow[]
  targets: readonly TargetsRow[]
}

/** What a save says of an archer: values of his card, or arrows of a distance. */
export type ScoreSave = Save<[tournamentId: number, change: ScoreChange | ArrowsChange]>

export const isOfArrows = (change: ScoreChange | ArrowsChange): change is ArrowsChange => 'arrows' in change

/** The marks that leave an archer without a rank. */
const UNRANKED = [10, 15, 20]

export function cardRules(rules: ScoringRules, row: ScoreRow): CardRules {
  const { tournament, events } = rules
  return {
    limitsOf: (distance) => scoreLimits(tournament, cardLayout(rules.distance_info, row, distance)),
    letters: countingLetters(tournament, events, row),
  }
}

/** The face on which an archer shoots a distance. */
export function faceOf({ target_faces, targets }: ScoringRules, { EnTargetFace }: ScoreRow, distance: Distance) {
  const face = target_faces.find(({ TfId }) => TfId === EnTargetFace)?.[`TfT${distance}`]
  return targets.find(({ TarId }) => TarId === face)
}

/** An archer's row as it is after a change, by the rules by which the store changes it. */
export function withChange(rules: ScoringRules, row: ScoreRow, change: ScoreChange | ArrowsChange): ScoreRow {
  if (!isOfArrows(change)) {
    const { was: _was, ...values } = change
    const next = { ...row, ...changeCard(row, values, cardRules(rules, row)) } as ScoreRow
    return 'QuIrmType' in values ? { ...next, IrmShowRank: Number(!UNRANKED.includes(next.QuIrmType)) } : next
  }
  const distance = change.serie as Distance
  const { ends, arrows } = cardLayout(rules.distance_info, row, distance)
  const shot = changeArrows(row[`QuD${distance}Arrowstring`], change.arrows!, ends * arrows)
  const next = { ...row, ...arrowColumns(distance, shot, cardRules(rules, row).letters) }
  return { ...next, ...totalsOf(next, row) }
}

const sameOr = (known: ScoreRow | undefined, read: ScoreRow): ScoreRow => {
  const columns = Object.keys(read) as (keyof ScoreRow)[]
  return known && columns.every((column) => known[column] === read[column]) ? known : read
}

/**
 * The scores of a competition as they are shown: those that are stored, with what this page has still to save over them.
 */
export function createScoreBook(rules: ScoringRules, saveService: Pick<SaveService, 'of'>) {
  let stored = new Map<number, ScoreRow>()
  /** Arrows that are typed one after the other, and go out together. */
  let arrows: ArrowsChange[] = []

  const saves = () =>
    (saveService.of('results', 'set', 'setArrowString') as unknown as ScoreSave[]).filter(
      ({ args: [tournamentId] }) => tournamentId === rules.tournament.ToId,
    )

  /** By archer, what is on its way to the store. */
  function changes() {
    const underWay = saves().filter(({ state }) => state !== 'refused')
    return groupBy([...underWay.map(({ args: [, change] }) => change), ...arrows], ({ QuId }) => QuId!)
  }
  const changed = (row: ScoreRow, changes: readonly (ScoreChange | ArrowsChange)[] = []) =>
    changes.reduce((row, change) => withChange(rules, row, change), row)

  return {
    /** Takes over what was read; an archer whose scores are the same stays the same object. */
    store(rows: readonly ScoreRow[]) {
      stored = new Map(rows.map((row) => [row.QuId, sameOr(stored.get(row.QuId), row)]))
    },

    /** Takes over a change that is stored by now. */
    confirm(change: ScoreChange | ArrowsChange) {
      const row = stored.get(change.QuId!)
      if (row) stored.set(row.QuId, withChange(rules, row, change))
    },

    /** What this page has still to save of the competition. */
    saves,

    row(archer: number): ScoreRow | undefined {
      const row = stored.get(archer)
      return row && changed(row, changes().get(archer))
    },

    /** All archers, in the order of their places. */
    rows(): ScoreRow[] {
      const byArcher = changes()
      return [...stored.values()].map((row) => changed(row, byArcher.get(row.QuId)))
    },

    /** Enters an arrow, or takes it back, beside those typed before it. */
    enterArrow(change: ArrowsChange) {
      const before = arrows.find(({ QuId, serie }) => QuId === change.QuId && serie === change.serie)
      const joined = {
        ...change,
        arrows: { ...before?.arrows, ...change.arrows },
        was: { ...change.was, ...before?.was, arrows: { ...change.was?.arrows, ...before?.was?.arrows } },
      }
      arrows = [...arrows.filter((other) => other !== before), joined]
    },

    /** The arrows that were typed since the last call. */
    takeArrows(): ArrowsChange[] {
      const taken = arrows
      arrows = []
      return taken
    },
  }
}
export type ScoreBook = ReturnType<typeof createScoreBook>
