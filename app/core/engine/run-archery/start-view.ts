/*
 * Builds the start list of a phase from a race that has been read. Stored ranks become rows
 * through entered; in the qualification, candidates who are not racing yet are added through
 * waiting. Both give rows of one shape, so byStart can sort them together and a reader tells them
 * apart by isIn. Nothing is stored here, and the settings are cleaned on the way out.
 */
import type { RunArcheryRankRow } from '../../db/schema'
import type { Fields } from '../../records'
import { compareText } from '../names'
import { type Candidate, candidatesFor, clubRunners, type Field } from './entrants'
import { PHASE } from './phases'
import type { Race } from './race-reads'
import { entrantOf, hasResult, newRank, rankKey } from './race-rows'
import { eventOf } from './race-view'
import { lapsByKey } from './recalculation'
import { cleanStartSettings } from './start-list'
import { isoStart } from './start-times'

const startOf = (rank: RunArcheryRankRow) => ({
  bib: rank.RarBib,
  group: rank.RarGroup,
  target: rank.RarTarget,
  pool: rank.RarPool,
  startAt: isoStart(rank.RarStartlist),
  fromRank: rank.RarFromRank,
  fromType: rank.RarFromType,
  qualified: rank.RarQualified,
})

/** Those who race a phase; in the qualification also those who may enter it. */
export function startView(race: Race, field: Field, settings: Fields) {
  const isQualification = race.id.phase === PHASE.qualification
  // In later phases this stays empty: places there are filled by sending on, so nobody is waiting
  // and nobody is marked as having left.
  const candidates = isQualification ? candidatesFor(field, race.event) : []
  const lapsOf = lapsByKey(race)
  const known = new Map(candidates.map((candidate) => [candidate.key, candidate]))

  // A rank without a person is an unfilled place; it stays in the list with empty texts and its
  // pool and origin.
  function entered(rank: RunArcheryRankRow) {
    const key = rankKey(rank)
    const person = race.people.get(key)
    const candidate = known.get(key)
    const laps = lapsOf.get(key) ?? []
    // Runners are listed for relays in the qualification only. Where the team is no longer a
    // candidate, its members come from the club instead, by the entry in its key.
    const isRelay = isQualification && race.id.team > 0
    return {
      key,
      isIn: true,
      empty: !person,
      name: person?.name ?? '',
      club: person?.club ?? '',
      clubCode: person?.clubCode ?? '',
      category: person?.category ?? '',
      ...startOf(rank),
      /** Whether the registration has left the event since he was entered. */
      left: isQualification && !candidate,
      hasResult: hasResult(rank, laps),
      ...(candidate?.sex !== undefined && { sex: candidate.sex }),
      ...(isRelay && {
        runners: laps.map(({ RaArcher }) => RaArcher),
        members: candidate?.members ?? clubRunners(field, race.event, entrantOf(key).entry),
      }),
    }
  }

  // What is not picked out by name goes to newRank, so a waiting row shows the values he would be
  // entered with. His own bib is put in last and replaces the one from there.
  function waiting({ key, name, club, clubCode, category, bib, sex, members, runners, ...entrant }: Candidate) {
    const start = { ...startOf(newRank(race.id, entrant)), bib }
    return {
      key,
      isIn: false,
      empty: false,
      name,
      club,
      clubCode,
      category,
      ...start,
      left: false,
      hasResult: false,
      ...(sex !== undefined && { sex }),
      ...(members && { runners, members }),
    }
  }

  // Keeps a candidate who is already entered from appearing a second time.
  const racing = new Set(race.ranks.map(rankKey))
  const rows = [...race.ranks.map(entered), ...candidates.filter(({ key }) => !racing.has(key)).map(waiting)]
  return {
    event: eventOf(race),
    format: race.format,
    phase: race.id.phase,
    settings: cleanStartSettings(settings, race.format),
    rows: rows.toSorted(byStart),
  }
}
export type StartView = ReturnType<typeof startView>
export type StartRow = StartView['rows'][number]

/**
 * The least that byStart needs, so entered and waiting rows both fit.
 */
type Sorted = ReturnType<typeof startOf> & { isIn: boolean; name: string }

/** Whoever has no start stands behind all others. */
const byStart = (one: Sorted, other: Sorted) =>
  Number(other.isIn) - Number(one.isIn) ||
  compareText(one.startAt || '9999', other.startAt || '9999') ||
  one.pool - other.pool ||
  one.fromType - other.fromType ||
  one.fromRank - other.fromRank ||
  compareText(one.name, other.name)
