import { textFor } from '../../db/schema/columns'
import { TournamentInvolved } from '../../db/schema/competition'
import { type Fields, isRecord } from '../../records'

/** Ianseo's types of officials, with the names by which callers know them. */
export const OFFICIAL_TYPES = [
  { id: 1, description: 'Judge', names: ['additional', 'judge', 'additionaljudge'] },
  {
    id: 5,
    description: 'ChairmanJudge',
    names: ['responsible', 'responsiblejudge', 'chairmanjudge', 'chairman_judge'],
  },
  {
    id: 20,
    description: 'ChairmanJudgeDeputy',
    names: ['deputy', 'deputyresponsible', 'deputyresponsiblejudge', 'chairmanjudgedeputy', 'chairman_judge_deputy'],
  },
  { id: 10, description: 'Jury', names: ['jury'] },
  { id: 30, description: 'Speaker', names: ['speaker'] },
  { id: 40, description: 'OrgResponsible', names: ['orgresponsible', 'organizer', 'organizerresponsible'] },
] as const

/** Those of Ianseo's types of officials that are judges. */
export const JUDGE_TYPES = { additional: 1, responsible: 5, deputy: 20 }

/** What may be said of an official, under the names of forms, of Ianseo's rows and of the licence base. */
const NAMES = {
  typeId: ['typeId', 'TiType', 'role', 'typeKey'],
  license: ['license', 'TiCode', 'LueCode'],
  licenseLocal: ['licenseLocal', 'TiCodeLocal'],
  firstName: ['firstName', 'TiGivenName', 'LueName'],
  lastName: ['lastName', 'TiName', 'LueFamilyName'],
  gender: ['gender', 'TiGender', 'LueSex'],
  countryId: ['countryId', 'TiCountry'],
  countryCode: ['countryCode', 'LueCountry'],
} as const
type Name = keyof typeof NAMES

export type OfficialInput = Partial<Record<(typeof NAMES)[Name][number], string | number | null>> & {
  /** A record found in the licence base; what stands beside it wins. */
  judge?: OfficialInput
  lookup?: OfficialInput
  /** What stood there before. Who is named chairman of judges takes the place of the one whose name stands here. */
  was?: Partial<Omit<OfficialValues, 'gender'>> & { responsibleJudge?: string }
}

export interface OfficialValues {
  typeId: number
  license: string
  licenseLocal: string
  firstName: string
  lastName: string
  gender: number | undefined
  countryId: number
  countryCode: string
}

const textOf = (value: unknown) => String(value ?? '').trim()

function typeOf(value: unknown, fallback: number): number {
  if (Number(value) > 0) return Number(value)
  const name = textOf(value).toLowerCase()
  return OFFICIAL_TYPES.find(({ names }) => names.some((known) => known === name))?.id ?? fallback
}

function genderOf(value: unknown): number | undefined {
  const text = textOf(value).toUpperCase()
  if (!text) return undefined
  return text === 'F' || text === 'W' ? 1 : Math.trunc(Number(text)) || 0
}

/** Reads an official as forms and other programs send one, over what is stored of the same official. */
export function readOfficial(input: OfficialInput, fallbackType: number, stored: Partial<OfficialValues> = {}) {
  const chosen = input.judge ?? input.lookup
  const given: Fields = { ...stored, ...(isRecord(chosen) ? chosen : {}), ...input }
  const value = (name: Name) => given[NAMES[name].find((alias) => alias in given) ?? name]
  return {
    typeId: typeOf(value('typeId'), fallbackType),
    license: textFor(TournamentInvolved.TiCode, value('license')),
    licenseLocal: textFor(TournamentInvolved.TiCodeLocal, value('licenseLocal')),
    firstName: textFor(TournamentInvolved.TiGivenName, value('firstName')),
    lastName: textFor(TournamentInvolved.TiName, value('lastName')),
    gender: genderOf(value('gender')),
    countryId: Math.trunc(Number(value('countryId'))) || 0,
    countryCode: textOf(value('countryCode')),
  } satisfies OfficialValues
}
