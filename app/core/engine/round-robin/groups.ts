import { folded } from '../../db/folded'

const LETTERS = 26
const FIRST_LETTER = 65

/** 1 is A, 26 is Z, 27 is AA. */
export function groupName(group: number): string {
  let name = ''
  for (let rest = group; rest > 0; rest = Math.floor((rest - 1) / LETTERS)) {
    name = String.fromCharCode(FIRST_LETTER + ((rest - 1) % LETTERS)) + name
  }
  return name
}

export const namedGroup = (group: number) => ({ group, groupName: groupName(group) })

/** The leg that a round belongs to, and its number there. */
export function legOf(round: number, roundsPerLeg = 1) {
  const rounds = Math.max(1, roundsPerLeg)
  return round > rounds ? { leg: 2, day: round - rounds } : { leg: 1, day: round }
}

/** How many opponents a team meets; a rest is none. */
export const matchesPerTeam = (groupSize: number, legs = 1) => Math.max(0, groupSize - 1) * (legs === 2 ? 2 : 1)

/** Spreads the best over the groups: 1 to A, 2 to B, 3 to B, 4 to A, and so on. */
export function snakeGroups<Team>(seeded: readonly Team[], count = 1): Team[][] {
  const groups: Team[][] = Array.from({ length: Math.max(1, count) }, () => [])
  for (const [index, team] of seeded.entries()) {
    const place = index % groups.length
    const isBackwards = Math.floor(index / groups.length) % 2 === 1
    groups[isBackwards ? groups.length - 1 - place : place]!.push(team)
  }
  return groups
}

interface Keyed {
  key: string
}

/** The teams in the order of the keys, and behind them those that no key names. */
export function applyOrder<Team extends Keyed>(teams: readonly Team[], keys: readonly string[]): Team[] {
  const byKey = new Map(teams.map((team) => [team.key, team]))
  const named = new Set(keys.flatMap((key) => byKey.get(key) ?? []))
  return [...named, ...teams.filter((team) => !named.has(team))]
}

interface Named extends Keyed {
  code: string
  name: string
}

const LEADING_RANK = /^\d+\s*[.)\-:\t]?\s*/
const LEAST_OF_NAME = 4

const wordsOf = (text: string) =>
  folded(text)
    .replace(/[^A-Z0-9]+/g, ' ')
    .trim()

function teamOnLine(line: string, teams: readonly Named[]) {
  const cells = line.split(/[\t;,]/).map((cell) => folded(cell))
  const words = wordsOf(line)
  if (!words) return undefined
  const has = (text: string) => ` ${words} `.includes(` ${text} `)
  return (
    teams.find(({ code }) => cells.includes(folded(code)) || has(wordsOf(code))) ??
    teams.find(({ name }) => wordsOf(name) && words.includes(wordsOf(name))) ??
    teams.find(({ name }) => words.length >= LEAST_OF_NAME && wordsOf(name).includes(words))
  )
}

/** Whose code a line begins with: clubs may have numbers for codes, which look like ranks. */
function teamWithNumber(line: string, teams: readonly Named[]) {
  const number = line.match(/^\d+/)?.[0]
  return number && teams.find(({ code }) => code.trim() === number)
}

/** Reads a ranking as people paste it: a team a line by its code or name, behind a rank or not. */
export function parseRanking(text: string, teams: readonly Named[]) {
  const order = new Set<string>()
  const unknown: string[] = []
  const lines = text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  for (const line of lines) {
    const team = teamWithNumber(line, teams) || teamOnLine(line.replace(LEADING_RANK, ''), teams)
    if (team) order.add(team.key)
    else unknown.push(line)
  }
  return { order: [...order], unknown }
}
