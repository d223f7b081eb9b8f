import type { Database } from '../../../../core/db/database'
import type { QualificationsRow, TargetsRow } from '../../../../core/db/schema'
import { updateRows } from '../../../../core/db/statements'
import { DISTANCES, type Distance } from '../../../../core/engine/ranking/distances'
import { rankingLock } from '../../../../core/engine/ranking/qualification-ranking.store'
import { readCard } from '../../../../core/engine/results/card.store'
import { createResultsStore, webResults } from '../../../../core/engine/results/results.store'
import { isSameCode } from '../../../../core/engine/rules/codes'
import { letterOf, resolveTargetFaceLetters } from '../../../../core/engine/scoring/arrows'
import { tournamentCode } from '../../../../core/engine/tournaments/tournament-code'
import {
  type CardFilters,
  type CardRow,
  type DistanceCard,
  filterCards,
  isScored,
  loadCards,
  readQualificationContexts,
} from '../../../../core/engine/zedazire/qualification-cards'
import { parseScanPayload } from '../../../../core/engine/zedazire/scan-payload'
import { cardNamed } from '../../../../core/engine/zedazire/score-requests'
import { createZedazireStore, webZedazire } from '../../../../core/engine/zedazire/zedazire.store'
import { codedError } from '../../../../core/errors'
import type { Fields } from '../../../../core/records'
import type { Answering } from '../../lib/domains'
import type { ApiRequest } from '../../lib/request'
import { licenceOf, personOf, readClubNames } from './people'
import { outdateTold, rememberTold, toldOf } from './told-cards'

/** As many as stand on a target, with room for an archer who shoots in several sessions. */
const MOST_CARDS = 12

/** Where nothing says how a distance is shot. */
const USUAL_LAYOUT = { ends: 10, arrowsPerEnd: 3 }
const USUAL_KEYS = ['X', '10', '9', '8', '7', '6', '5', '4', '3', '2', '1', 'M']

const MISS = 'A'

/** The values that an arrow may have on a target face, the best first. */
export function keypadOf(face?: TargetsRow): string[] {
  const rings = [...(resolveTargetFaceLetters(face as Fields | undefined) ?? [])].filter((letter) => letter !== MISS)
  if (!rings.length) return USUAL_KEYS
  const keys = rings.map((letter) => letterOf(letter)!)
  const worth = ({ points, print }: (typeof keys)[number]) => 10 * points + (print === 'X' ? 5 : 0)
  return [...new Set([...keys.sort((a, b) => worth(b) - worth(a)).map(({ print }) => print), 'M'])]
}

/** The arrows of a distance as printed, with an empty text for each that is still to be shot. */
export const printedArrows = (arrowString: string, arrows: number): string[] =>
  [...arrowString.trimEnd().padEnd(arrows)].map((letter) => letterOf(letter.toUpperCase())?.print ?? '')

function distanceOf(card: DistanceCard, { QuSigned }: CardRow, faces: readonly TargetsRow[]) {
  const { distance, arrowString, score, confirmed } = card
  const { ends, arrowsPerEnd } = card.ends * card.arrowsPerEnd ? card : USUAL_LAYOUT
  return {
    distance,
    ends,
    arrowsPerEnd,
    arrows: printedArrows(arrowString, ends * arrowsPerEnd),
    score,
    confirmed,
    checked: (QuSigned & (2 ** distance)) !== 0,
    keys: keypadOf(faces.find(({ TarId }) => TarId === card.face)),
  }
}

/** The cards that `find` leaves, with all distances or the named one. */
async function readCards(
  request: ApiRequest,
  tournamentId: number,
  find: (rows: CardRow[]) => CardRow[],
  only?: number,
) {
  const { db } = request
  const cards = await loadCards(db, tournamentId)
  const rows = find(cards.rows)
    .sort((a, b) => a.QuTarget - b.QuTarget || a.QuLetter.localeCompare(b.QuLetter))
    .slice(0, MOST_CARDS)
  const { contexts, faces } = await readQualificationContexts(db, tournamentId, cards, rows)
  const clubs = await readClubNames(db, tournamentId)
  const archers = rows.map((row, index) => ({
    id: row.QuId,
    session: row.QuSession,
    target: row.QuTarget,
    letter: row.QuLetter.trim(),
    ...personOf(row, clubs),
    licence: licenceOf(row),
    total: row.QuScore,
    distances: contexts[index]!.distances.filter(({ distance }) => !only || distance === only).map((card) =>
      distanceOf(card, row, faces),
    ),
  }))
  for (const { id, distances } of archers) {
    for (const { distance, arrows } of distances) rememberTold(request, id, distance, arrows)
  }
  return { archers }
}

const unknownScan = () =>
  codedError('SCAN_UNKNOWN', 'Code-barres non reconnu : feuille de marque ou cible Ianseo attendue.', { status: 400 })

/** What a score card or a target names by its code. */
async function readScan(db: Database, tournamentId: number, scan: string): Promise<CardFilters & { only?: number }> {
  const { subject, filter, distance, tournamentCode: code } = parseScanPayload(scan)
  const isElsewhere = code && !isSameCode(code, (await tournamentCode(db, tournamentId)) ?? '')
  if (isElsewhere || (subject.kind !== 'archer' && subject.kind !== 'target')) throw unknownScan()
  return { ...filter, ...(subject.kind === 'archer' && { only: distance }) }
}

interface Asked {
  session?: number
  target?: number
  scan?: string
  quId?: number
}

/** The cards of a target, of an archer or of a scanned code, as a phone scores them. */
export async function scoringContext(request: ApiRequest, tournamentId: number, asked: Asked) {
  const { session, target = 0, scan, quId } = asked
  if (scan) {
    const { only, ...filters } = await readScan(request.db, tournamentId, scan)
    return readCards(request, tournamentId, (rows) => filterCards(rows, filters), only)
  }
  if (quId) return readCards(request, tournamentId, (rows) => rows.filter((row) => row.QuId === quId))
  return readCards(request, tournamentId, (rows) =>
    target ? filterCards(rows, { session, targetNo: String(target) }) : [],
  )
}

const isDistance = (distance?: number): distance is Distance => DISTANCES.some((one) => one === distance)

/**
 * Marks a distance of a card as compared with its paper, or takes that back. A correction that comes after it does, too,
 * and one that the phone has not shown yet is answered without a mark.
 */
export async function markCompared(
  request: ApiRequest,
  tournamentId: number,
  quId: number,
  { distance, checked }: { distance?: number; checked?: boolean },
) {
  const notFound = () => codedError('SCORECARD_NOT_FOUND', 'Feuille de marque introuvable.', { status: 404 })
  if (!isDistance(distance)) throw notFound()
  await request.db.exclusive(async (db) => {
    const card = await readCard(db, tournamentId, quId)
    if (!card) throw notFound()
    const told = toldOf(request, quId, distance)
    const now = told && printedArrows(card.row[`QuD${distance}Arrowstring`], told.length)
    if (checked && now?.join() !== told?.join()) return
    const others = card.row.QuSigned & ~(2 ** distance)
    const QuSigned = checked ? others | (2 ** distance) : others
    await db.transaction([updateRows('Qualifications', { QuSigned }, { QuId: quId })])
  }, rankingLock(tournamentId))
  return scoringContext(request, tournamentId, { quId })
}

/** A phone may show arrows on a distance that somebody has cleared by mistake, and send them back with the next ones. */
export const answerResults: Answering<'results'> = (request) => {
  const store = createResultsStore(request.db, webResults)
  const noting =
    <Change, Stored extends QualificationsRow>(write: (tournamentId: number, change: Change) => Promise<Stored>) =>
    async (tournamentId: number, change: Change) => {
      const answer = await write(tournamentId, change)
      const empty = DISTANCES.filter((distance) => !isScored(answer, distance))
      outdateTold(request, [answer.QuId], empty)
      return answer
    }
  return { ...store, set: noting(store.set), setArrowString: noting(store.setArrowString) }
}

/** The companion app sends a distance as a whole, with all that it was told of it: only what differs was typed there. */
export const answerZedazire: Answering<'zedazire'> = (request) => {
  const store = createZedazireStore(request.db, webZedazire)
  return {
    ...store,
    async writeQualificationScore(score) {
      const { QuId, distance } = cardNamed(score)
      const answer = await store.writeQualificationScore({ ...score, told: toldOf(request, QuId, distance) })
      const cards = 'distances' in answer ? answer.distances : []
      const empty = cards.filter(({ score, arrowString }) => !score && !arrowString.trim())
      const distances = empty.map(({ distance }) => distance)
      outdateTold(request, [QuId], distances)
      for (const card of cards) {
        rememberTold(request, QuId, card.distance, printedArrows(card.arrowString, card.ends * card.arrowsPerEnd))
      }
      return answer
    },
  }
}
