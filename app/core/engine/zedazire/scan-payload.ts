import { integer, positive } from '../../numbers'
import { type Fields, isRecord, parseRecord } from '../../records'
import type { ContextFilters } from './zedazire.store'

export type Filter = Omit<ContextFilters, 'tournamentId' | 'type'>

/** What a scanned or typed code leads to. */
export interface ScanResult {
  rawValue: string
  contextType: 'qualification' | 'match'
  /** What the code names, for the list of recent scans. */
  subject: Subject
  filter: Filter
  /** The distance that the code names. */
  distance?: number
  /** The code of its competition, where it names one. */
  tournamentCode?: string
}

type Subject =
  | { kind: 'match'; matchNo: number; eventCode: string }
  | { kind: 'target'; session: number; target: number }
  | { kind: 'archer' | 'text'; text: string }

/** The keys under which programs write each field into a code. */
const KEYS = {
  eventCode: ['eventCode', 'event', 'e', 'FSEvent', 'ev'],
  matchNo: ['matchNo', 'match', 'm', 'FSMatchNo'],
  teamEvent: ['teamEvent', 'team', 't', 'FSTeamEvent'],
  entryCode: ['entryCode', 'EnCode', 'code', 'license', 'licence'],
  division: ['division', 'EnDivision'],
  classCode: ['classCode', 'class', 'EnClass'],
  distance: ['distance', 'd'],
  target: ['targetNo', 'target', 'FSTarget'],
  session: ['session', 's', 'QuSession'],
}

const matchOf = (rawValue: string, matchNo: number, teamEvent: number, eventCode: string): ScanResult => ({
  rawValue,
  contextType: 'match',
  subject: { kind: 'match', matchNo, eventCode },
  filter: { matchNo, teamEvent, eventCode },
})

const targetOf = (rawValue: string, session: number, target: number, more: Partial<ScanResult> = {}): ScanResult => ({
  rawValue,
  contextType: 'qualification',
  subject: { kind: 'target', session, target },
  filter: { ...(session > 0 && { session }), targetNo: String(target) },
  ...more,
})

function archerOf(
  rawValue: string,
  entryCode: string,
  division: string,
  classCode: string,
  distance?: unknown,
): ScanResult {
  return {
    rawValue,
    contextType: 'qualification',
    subject: { kind: 'archer', text: [entryCode, division, classCode].filter(Boolean).join(' ') || rawValue },
    filter: { entryCode, ...(division && { division }), ...(classCode && { classCode }) },
    distance: positive(distance),
  }
}

/** What a record of another program names: a match, else an archer, else a target. */
function readRecord(rawValue: string, fields: Fields): ScanResult | undefined {
  const valueIn = (name: keyof typeof KEYS) => KEYS[name].map((key) => fields[key]).find(Boolean)
  const textOf = (name: keyof typeof KEYS) => String(valueIn(name) ?? '').trim()
  const matchNo = positive(valueIn('matchNo')) ?? 0
  if (fields.type === 'match' || matchNo) {
    return matchOf(rawValue, matchNo, Number(Number(valueIn('teamEvent')) === 1), textOf('eventCode'))
  }
  const entryCode = textOf('entryCode')
  if (entryCode || fields.type === 'qualification' || fields.type === 'entry') {
    return archerOf(rawValue, entryCode, textOf('division'), textOf('classCode'), valueIn('distance'))
  }
  const target = positive(valueIn('target'))
  return target ? targetOf(rawValue, positive(valueIn('session')) ?? 0, target) : undefined
}

/** The codes of Ianseo's scorekeeper: the one on each score card, and the one that moves a device to a target. */
function readScorekeeper(rawValue: string, { u, c, s, d, t, payload }: Fields): ScanResult | undefined {
  if (u && c && t) {
    const more = { distance: positive(d), tournamentCode: String(c).split('|')[0] }
    return targetOf(rawValue, positive(s) ?? 0, Number.parseInt(String(t), 10), more)
  }
  const { scanTrigger, Target, ToCode } = parseRecord(String(payload ?? ''))
  if (scanTrigger !== 'TargetRequest' || !positive(Target)) return undefined
  return targetOf(rawValue, 0, Number(Target), { tournamentCode: String(ToCode ?? '') })
}

/** Printers of bar codes know no underscore. */
const withUnderscore = (code: string) => code.replace(/^UU/, '_')

/** Reads a code of a score card, a target or a match. What is none of them is looked for among names and licences. */
export function parseScanPayload(text: string): ScanResult {
  const rawValue = text.trim()
  const fields = rawValue.startsWith('{') ? parseRecord(rawValue) : {}
  const found = isRecord(fields) && (readScorekeeper(rawValue, fields) ?? readRecord(rawValue, fields))
  if (found) return found

  const [, session, target] = /^@(\d)(\d+)$/.exec(rawValue) ?? []
  if (target) return targetOf(rawValue, Number(session), Number(target))

  const parts = rawValue
    .split('-')
    .map((part) => part.trim())
    .filter(Boolean)
  const [first = '', second = '', third = '', fourth] = parts
  if (third && /^\d+$/.test(first) && /^[01]$/.test(second)) {
    return matchOf(rawValue, integer(first)!, Number(second), third)
  }
  if (fourth !== undefined) return archerOf(rawValue, withUnderscore(first), second, third, fourth)
  return {
    rawValue,
    contextType: 'qualification',
    subject: { kind: 'text', text: rawValue },
    filter: rawValue ? { search: rawValue } : {},
  }
}

/** The competition that the code on a colleague's phone opens. */
export const readAccessAddress = (text: string) =>
  positive(/#\/zedazire\?(?:.*&)?tournamentId=(\d+)/.exec(text)?.[1]) ?? 0
