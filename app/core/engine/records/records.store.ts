import { groupBy } from '../../collections'
import type { Database, Statement } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import { rowOf } from '../../db/rows'
import type { EntriesRow, RecAreasRow, RecTournamentRow, TourRecordsRow } from '../../db/schema'
import { RecAreas, TourRecords } from '../../db/schema/records'
import { deleteRows, insertRows, placeholders, updateRows, upsertRow } from '../../db/statements'
import { type Fields, isRecord } from '../../records'
import { archerName } from '../names'
import { requireSeen } from '../operations/seen'
import { parseRecordExtra } from './holder'
import { catalogueRow, cut, RECORD_KEY, recordKey } from './record-rows'
import { recordRowOf } from './records-list'

/** What ties a claim to the record that it beat. */
const SAME_RECORD = `RtTournament = RecBroTournament AND RtRecCode = RecBroRecCode AND RtRecTeam = RecBroRecTeam
  AND RtRecCategory = RecBroRecCategory AND RtRecPhase = RecBroRecPhase AND RtRecSubphase = RecBroRecSubPhase
  AND RtRecDouble = RecBroRecDouble AND RtRecPara = RecBroRecPara AND RtRecMeters = RecBroRecMeters`

/** A score of the qualification beats a record with more points, or with as many and more Xs; who is out beats none. */
const BEATS = `QuIrmType < 10 AND QuScore > 0 AND RtRecTotal > 0
  AND (QuScore > RtRecTotal OR (QuScore = RtRecTotal AND QuXnine > RtRecXNine))`

/** Only scores are searched for; claims of teams and in finals are Ianseo's. */
const OF_QUALIFICATION = 'RecBroRecTeam = 0 AND RecBroRecPhase = 1'

/** What a claim is known by. */
const CLAIM = `RecBroTournament, RecBroAthlete, RecBroRecCode, RecBroRecCategory, RecBroRecPara, RecBroRecTeam,
  RecBroRecPhase, RecBroRecSubPhase, RecBroRecDouble, RecBroRecMeters`

/** A competition of more arrows than a record was shot with says nothing about it. */
const BEATEN = `
  SELECT DISTINCT RtTournament AS RecBroTournament, EnId AS RecBroAthlete, RtRecCode AS RecBroRecCode,
    RtRecCategory AS RecBroRecCategory, RtRecPara AS RecBroRecPara, RtRecTeam AS RecBroRecTeam,
    RtRecPhase AS RecBroRecPhase, RtRecSubphase AS RecBroRecSubPhase, RtRecDouble AS RecBroRecDouble,
    RtRecMeters AS RecBroRecMeters
  FROM RecTournament
    JOIN Tournament ON ToId = RtTournament
    JOIN Events ON EvTournament = RtTournament AND EvCode = RtRecCategory AND EvTeamEvent = 0 AND EvMedals = 1
    JOIN EventClass ON EcTournament = RtTournament AND EcCode = EvCode AND EcTeamEvent = 0
    JOIN Entries ON EnTournament = RtTournament AND EnDivision = EcDivision AND EnClass = EcClass
    JOIN Qualifications ON QuId = EnId
  WHERE RtTournament = ? AND RtRecTeam = 0 AND RtRecPhase = 1
    AND (RtRecMaxScore = 0 OR ToMaxDistScore * ToNumDist <= RtRecMaxScore) AND ${BEATS}`

const STORE_CLAIMS = `
  INSERT INTO RecBroken (${CLAIM}, RecBroTeam, RecBroSubTeam, RecBroRecEvent, RecBroRecMatchno, RecBroRecDate)
  SELECT Beaten.*, 0, 0, RecBroRecCategory, 0, ? FROM (${BEATEN}) AS Beaten`

const AREAS = `
  SELECT ReArCode AS code, ReArName AS name,
    (SELECT COUNT(*) FROM RecTournament WHERE RtTournament = 0 AND RtRecCode = ReArCode) AS catalogCount,
    (SELECT COUNT(*) FROM RecTournament WHERE RtTournament = ? AND RtRecCode = ReArCode) AS tournamentCount
  FROM RecAreas ORDER BY ReArName, ReArCode`

const FOLLOWED = `
  SELECT TrRecCode AS code, TrRecTeam AS team, TrRecPara AS para, TrHeader AS header
  FROM TourRecords WHERE TrTournament = ? ORDER BY TrRecCode, TrRecTeam, TrRecPara`

const RECORDS = `
  SELECT RtRecCode AS code, RtRecTeam AS team, RtRecPara AS para, RtRecCategory AS category,
    RtRecCategoryName AS categoryName, RtRecDistance AS label, RtRecTotal AS total, RtRecXNine AS xNine,
    RtRecDate AS date, RtRecPhase AS phase, RtRecExtra AS extra
  FROM RecTournament WHERE RtTournament = ?
  ORDER BY RtRecCode, RtRecTeam, RtRecCategory, RtRecPhase, RtRecSubphase, RtRecDouble, RtRecPara, RtRecMeters`

/** Those of the qualification as the scores are by now; what was stored of them tells only who has no record any more. */
const CLAIMS = `
  SELECT RecBroRecCode AS code, RecBroRecCategory AS category, RecBroAthlete AS athlete, EnFirstName, EnName,
    COALESCE(CoName, '') AS club, COALESCE(QuScore, 0) AS score, COALESCE(QuXnine, 0) AS xNine,
    COALESCE(RtRecTotal, 0) AS previous, COALESCE(RtRecXNine, 0) AS previousX
  FROM (
      SELECT ${CLAIM} FROM RecBroken
      WHERE RecBroTournament = ?
        AND (NOT (${OF_QUALIFICATION}) OR NOT EXISTS (SELECT 1 FROM RecTournament WHERE ${SAME_RECORD}))
      UNION ALL ${BEATEN}
    ) AS Claims
    LEFT JOIN RecTournament ON ${SAME_RECORD}
    LEFT JOIN Entries ON EnId = RecBroAthlete LEFT JOIN Countries ON CoId = EnCountry
    LEFT JOIN Qualifications ON QuId = EnId
  ORDER BY RecBroRecCode, RecBroRecCategory, RtRecMeters, QuScore DESC, QuXnine DESC`

/** Those that Ianseo's own reports would show, though they no longer hold, and those that they lack. */
const OUTDATED = `
  SELECT COUNT(*) AS count FROM (
    SELECT ${CLAIM} FROM (
      SELECT ${CLAIM} FROM RecBroken WHERE RecBroTournament = ? AND ${OF_QUALIFICATION}
      UNION ALL ${BEATEN}
    ) AS Claims GROUP BY ${CLAIM} HAVING COUNT(*) = 1
  ) AS Outdated`

interface Area {
  code: string
  name: string
  catalogCount: number
  tournamentCount: number
}
interface Followed {
  code: string
  team: number
  para: number
  header: string
}
interface StoredRecord {
  code: string
  team: number
  para: number
  category: string
  categoryName: string
  label: string
  total: number
  xNine: number
  date: string
  phase: number
  extra: string
}
interface Claim extends Pick<EntriesRow, 'EnFirstName' | 'EnName'> {
  code: string
  category: string
  athlete: number
  club: string
  score: number
  xNine: number
  previous: number
  previousX: number
}

async function readRecords(db: Database, tournamentId: number) {
  const [areas, monitored, records, claims, [outdated]] = await Promise.all([
    db.query<Area>(AREAS, [tournamentId]),
    db.query<Followed>(FOLLOWED, [tournamentId]),
    db.query<StoredRecord>(RECORDS, [tournamentId]),
    db.query<Claim>(CLAIMS, [tournamentId, tournamentId]),
    db.query<{ count: number }>(OUTDATED, [tournamentId, tournamentId]),
  ])
  return {
    areas,
    monitored,
    records: records.map(({ extra, ...record }) => ({ ...record, ...parseRecordExtra(extra) })),
    broken: claims.map(({ EnFirstName, EnName, ...claim }) => ({
      ...claim,
      name: archerName({ EnFirstName: EnFirstName ?? '', EnName: EnName ?? '' }),
    })),
    /** Whether Ianseo's own reports show the same. */
    isStored: Number(outdated!.count) === 0,
  }
}
export type RecordsDashboard = Awaited<ReturnType<typeof readRecords>>

/** The lists of these codes that nobody has named yet. */
async function missingAreas(db: Database, codes: readonly string[], name: string): Promise<Statement[]> {
  const known = await db.query<Pick<RecAreasRow, 'ReArCode'>>('SELECT ReArCode FROM RecAreas')
  const names = new Set(known.map(({ ReArCode }) => ReArCode.toUpperCase()))
  const rows = codes
    .filter((code) => !names.has(code))
    .map((ReArCode) => rowOf(RecAreas, { ReArCode, ReArName: cut(name || ReArCode, 50), ReArBitLevel: 1 }))
  return insertRows('RecAreas', rows)
}

/** What a competition is told of a list that it follows; what Ianseo has set for it stays. */
async function followed(db: Database, tournamentId: number, rows: readonly RecTournamentRow[], now: string) {
  const stored = await db.query<TourRecordsRow>('SELECT * FROM TourRecords WHERE TrTournament = ?', [tournamentId])
  const areas = await db.query<Pick<RecAreasRow, 'ReArCode' | 'ReArName'>>('SELECT ReArCode, ReArName FROM RecAreas')
  const keyOf = (code: string, team: number, para: number) => [code, team, para].join('|')
  const known = new Set(stored.map((row) => keyOf(row.TrRecCode, row.TrRecTeam, row.TrRecPara)))
  const kinds = groupBy(rows, (row) => keyOf(row.RtRecCode, row.RtRecTeam, row.RtRecPara))
  return [...kinds].flatMap(([kind, [row]]): Statement[] => {
    const { RtRecCode: TrRecCode, RtRecTeam: TrRecTeam, RtRecPara: TrRecPara } = row!
    const key = { TrTournament: tournamentId, TrRecCode, TrRecTeam, TrRecPara }
    const header = areas.find(({ ReArCode }) => ReArCode === TrRecCode)?.ReArName || TrRecCode
    const values = { TrHeaderCode: TrRecCode.slice(0, 2), TrHeader: cut(header, 25), TrUpdated: now }
    if (known.has(kind)) return [updateRows('TourRecords', values, key)]
    return insertRows('TourRecords', [rowOf(TourRecords, { ...key, ...values, TrColor: '000000', TrDownload: now })])
  })
}

/** What a list of records holds, by its code: how many there are, and the day of the latest. */
export type ListContents = Record<string, string>

/** What the lists of a competition hold, or those of the catalogue (0). */
export async function readLists(db: Database, tournamentId: number, codes: readonly string[]): Promise<ListContents> {
  const rows = await db.query<{ code: string; records: number; latest: string }>(
    `SELECT RtRecCode AS code, COUNT(*) AS records, MAX(RtRecDate) AS latest FROM RecTournament
     WHERE RtTournament = ? AND RtRecCode IN (${placeholders(codes)}) GROUP BY RtRecCode`,
    [tournamentId, ...codes],
  )
  const found = new Map(rows.map(({ code, records, latest }) => [code, `${records} · ${latest}`]))
  return Object.fromEntries(codes.map((code) => [code, found.get(code) ?? '']))
}

/** The codes of the lists that are meant. */
export function listCodes(codes: readonly string[] | string = []): string[] {
  const given = typeof codes === 'string' ? codes.split(/[,;\s]+/) : codes
  return [...new Set(given.map((code) => cut(code.toUpperCase(), 20)).filter(Boolean))]
}

/** The records that a competition watches, as Ianseo's reports read them. */
export function createRecordsStore(db: Database) {
  const alone = <Answer>(work: (db: Database) => Promise<Answer>) => db.exclusive(work, 'records')

  return {
    dashboard: (tournamentId: number) => db.exclusive((db) => readRecords(db, tournamentId)),

    /** Puts records into the catalogue of the installation. */
    importRecords: (tournamentId: number, { rows, areaName = '' }: { rows: readonly unknown[]; areaName?: string }) =>
      alone(async (db) => {
        const now = localSqlDateTime()
        const given = rows
          .filter(isRecord)
          .map((row: Fields) => catalogueRow(recordRowOf(row), now))
          .filter((row) => row.RtRecCode && row.RtRecCategory && row.RtRecDistance && row.RtRecTotal > 0)
        const records = new Map(given.map((row) => [recordKey(row), row]))
        const kept = [...records.values()]
        const codes = [...new Set(kept.map(({ RtRecCode }) => RtRecCode))]
        await db.transaction([
          ...kept.map((row) => upsertRow(db.dialect, 'RecTournament', row, RECORD_KEY)),
          ...(await missingAreas(db, codes, areaName)),
        ])
        return {
          imported: kept.length,
          /** Records that another one of the list has replaced, since only metres would tell them apart. */
          replaced: given
            .filter((row) => !kept.includes(row))
            .map(({ RtRecCategory, RtRecDistance }) => `${RtRecCategory} ${RtRecDistance}`),
          ...(await readRecords(db, tournamentId)),
        }
      }),

    /** Copies lists, as they are today, into the competition, which follows them from then on. */
    activate: (
      tournamentId: number,
      { codes, was }: { codes?: readonly string[] | string; was?: { lists?: ListContents } },
    ) =>
      alone(async (db) => {
        const chosen = listCodes(codes)
        if (chosen.length) {
          const lists = await readLists(db, 0, chosen)
          requireSeen({ lists: await readLists(db, tournamentId, chosen) }, { lists, was })
          const now = localSqlDateTime()
          const catalogue = await db.query<RecTournamentRow>(
            `SELECT * FROM RecTournament WHERE RtTournament = 0 AND RtRecCode IN (${placeholders(chosen)})`,
            chosen,
          )
          const copies = catalogue.map((row) => ({ ...row, RtTournament: tournamentId, RtRecLastUpdated: now }))
          const filled = [...new Set(copies.map(({ RtRecCode }) => RtRecCode))]
          await db.transaction([
            {
              sql: `UPDATE Events SET EvRecCategory = EvCode
                WHERE EvTournament = ? AND (EvRecCategory IS NULL OR EvRecCategory = '')`,
              params: [tournamentId],
            },
            // A list that the catalogue lacks came with the competition, and stays.
            ...filled.map((RtRecCode) => deleteRows('RecTournament', { RtTournament: tournamentId, RtRecCode })),
            ...insertRows('RecTournament', copies),
            ...(await followed(db, tournamentId, copies, now)),
          ])
        }
        return readRecords(db, tournamentId)
      }),

    /** Stores which scores of the qualification beat a record of the competition, for Ianseo's own reports. */
    checkBroken: (tournamentId: number) =>
      alone(async (db) => {
        await db.transaction([
          {
            sql: `DELETE FROM RecBroken WHERE RecBroTournament = ? AND ${OF_QUALIFICATION}`,
            params: [tournamentId],
          },
          { sql: STORE_CLAIMS, params: [localSqlDateTime(), tournamentId] },
        ])
        return readRecords(db, tournamentId)
      }),
  }
}
export type RecordsStore = ReturnType<typeof createRecordsStore>
