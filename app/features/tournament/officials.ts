import buildingIcon from 'lucide-static/icons/landmark.svg?raw'
import speakerIcon from 'lucide-static/icons/mic.svg?raw'
import judgeIcon from 'lucide-static/icons/scale.svg?raw'
import otherIcon from 'lucide-static/icons/target.svg?raw'
import juryIcon from 'lucide-static/icons/users.svg?raw'
import { createTournamentRulesService, disciplineForIanseoType } from '../../core/engine/rules/rule-definitions'
import { JUDGE_TYPES } from '../../core/engine/tournaments/official-input'
import type { Official, OfficialsStore } from '../../core/engine/tournaments/officials.store'
import { addOfficialRole, readPreferredList } from '../../core/engine/tournaments/preference-lists'
import type { I18n } from '../../core/i18n/i18n'

type InvolvedType = Awaited<ReturnType<OfficialsStore['listInvolvedTypes']>>[number]

/** An office that somebody can have, by Ianseo's type of it. */
export interface OfficialRole {
  typeId: number
  /** Ianseo's name, such as "ChairmanJudge". */
  name: string
  /** The rules of the discipline ask for it. */
  isInRules: boolean
}

/** "ChairmanJudgeDeputy" reads as "Chairman Judge Deputy". */
export const humanizeToken = (token: string) =>
  token
    .replace(/([a-z])(?=[A-Z])/g, '$1 ')
    .replace(/[-_]+/g, ' ')
    .replace(/\b\w/g, (letter) => letter.toUpperCase())

export const roleLabel = (name: string, { t }: I18n) => t(`official.role.${name}`, humanizeToken(name))

export const officialPersonName = ({ displayName }: Pick<Official, 'displayName'>, { t }: I18n) =>
  displayName || t('tournaments.cockpit.officials.unnamed', 'Unnamed official')

/** By what occurs in a role's name; the first that fits. */
const ICONS: readonly [part: RegExp, drawing: string][] = [
  [/jury/i, juryIcon],
  [/judge/i, judgeIcon],
  [/announcer|speaker/i, speakerIcon],
  [/org/i, buildingIcon],
]

export const getOfficialIcon = (role: string) => ICONS.find(([part]) => part.test(role))?.[1] ?? otherIcon

interface Competition {
  /** Ianseo's number for its discipline. */
  ToType: number
  preferences: Record<string, string>
}

/** The roles that the competition's rules ask for, then all others. */
export async function getOfficialRoleDefinitions(
  { ToType, preferences }: Competition,
  types: readonly InvolvedType[],
  officials: readonly Official[],
): Promise<OfficialRole[]> {
  const { getRuleDefinition, getOfficialRoleDefinitions } = createTournamentRulesService()
  const discipline = preferences.disciplineId || disciplineForIanseoType(ToType) || 'tae'
  const definition = await getRuleDefinition(preferences.rulesProfile ?? '', discipline)
  const asked = definition ? getOfficialRoleDefinitions(definition) : []
  const inRules = asked.flatMap(({ id }) => {
    const type = types.find(({ ItDescription }) => ItDescription.toLowerCase() === id.toLowerCase())
    return type ? [type.ItId] : []
  })
  const others = [
    ...readPreferredList<number>(preferences.officialRoleIds).map(Number),
    ...types.map(({ ItId }) => ItId),
    ...officials.map(({ typeId }) => typeId),
  ]
  return others.reduce(addOfficialRole, inRules).map((typeId) => ({
    typeId,
    name: types.find(({ ItId }) => ItId === typeId)?.ItDescription ?? `Role${typeId}`,
    isInRules: inRules.includes(typeId),
  }))
}

/** Who is most likely to be added next: whom the rules still miss, else one more judge. */
export const missingRole = (roles: readonly OfficialRole[], officials: readonly Official[]): OfficialRole | undefined =>
  roles.find(({ typeId, isInRules }) => isInRules && !officials.some((official) => official.typeId === typeId)) ??
  roles.find(({ typeId }) => typeId === JUDGE_TYPES.additional) ??
  roles[0]
