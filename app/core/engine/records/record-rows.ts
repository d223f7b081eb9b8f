/*
 * Fits a parsed record to the columns of the catalogue table and defines which columns identify
 * it. Texts are shortened and numbers clamped here, before the key is formed, so the import
 * compares records as they will be stored.
 */
import { rowOf } from '../../db/rows'
import type { RecTournamentRow } from '../../db/schema'
import { RecTournament } from '../../db/schema/records'
import { recordExtra } from './holder'
import type { RecordRow } from './records-list'

export const cut = (text: string, length: number) => text.trim().slice(0, length)
/**
 * Numbers outside the range go to its nearer end: -3 becomes 0, and 300 becomes 255 where a byte
 * is the limit.
 */
const within = (value: number, highest: number) => Math.min(Math.max(value, 0), highest)
const [BYTE, WORD] = [255, 65_535]

/** A record as the catalogue of the installation holds it; a competition that follows its list has a copy. */
export const catalogueRow = (row: RecordRow, now: string): RecTournamentRow =>
  rowOf(RecTournament, {
    RtTournament: 0,
    RtRecCode: cut(row.recordCode, 20),
    RtRecTeam: row.team,
    RtRecPara: row.para,
    RtRecCategory: cut(row.category, 8),
    RtRecLocalCategory: cut(row.localCategory.toUpperCase(), 4),
    RtRecCategoryName: cut(row.categoryName, 50),
    RtRecCatEquivalents: cut(row.equivalents, 25),
    RtRecLocalEquivalents: cut(row.localEquivalents, 25),
    RtRecDivision: cut(row.division, 2),
    RtRecDistance: cut(row.distance, 50),
    RtRecTotal: within(row.total, WORD),
    RtRecXNine: within(row.xNine, WORD),
    RtRecDate: row.date,
    RtRecExtra: recordExtra(row),
    RtRecLastUpdated: now,
    RtRecPhase: within(row.phase, BYTE),
    RtRecSubphase: within(row.subphase, BYTE),
    RtRecDouble: row.double,
    RtRecTargetCode: cut(row.targetCode, 5),
    RtRecComponents: within(row.components, BYTE),
    RtRecTarget: cut(row.target, 5),
    RtRecMeters: within(row.meters, WORD),
    RtRecMaxScore: within(row.maxScore, WORD),
  })

/** Records that differ in none of these are one to Ianseo, whatever their labels. */
export const RECORD_KEY = [
  ...(['RtTournament', 'RtRecCode', 'RtRecTeam', 'RtRecCategory', 'RtRecPhase', 'RtRecSubphase'] as const),
  ...(['RtRecDouble', 'RtRecPara', 'RtRecMeters'] as const),
]
/**
 * The import collects rows in a map by this key, so the later of two equal ones wins. The distance
 * label is not part of it: two labels with the same metres and otherwise equal columns give one
 * record.
 */
export const recordKey = (row: RecTournamentRow) => RECORD_KEY.map((column) => row[column]).join('|')
