import { folded } from '../../db/folded'
import type {
  ClassesRow,
  CountriesRow,
  DivisionsRow,
  EntriesRow,
  QualificationsRow,
  SessionRow,
  TargetFacesRow,
  TournamentRow,
} from '../../db/schema'
import { BEURSAULT_TYPE } from '../beursault/beursault'
import { archerName, licenceOf, targetLabel } from '../names'
import { losesRank } from '../ranking/irm'
import { type SettledRank, withSettledRanks } from '../ranking/settled-ranks'
import { shownRanking } from '../ranking/shown-ranking'

/** What archers are made of, by the names of the bundle's lists. */
export const PARTICIPANT_COLUMNS = {
  entries: [
    ...(['EnId', 'EnCode', 'EnFirstName', 'EnName', 'EnCountry', 'EnDivision', 'EnClass', 'EnSubClass'] as const),
    ...(['EnTargetFace', 'EnAthlete', 'EnStatus', 'EnWChair', 'EnIndClEvent', 'EnIndFEvent', 'EnTeamClEvent'] as const),
    ...(['EnTeamFEvent', 'EnTeamMixEvent'] as const),
  ],
  qualifications: [
    ...(['QuId', 'QuSession', 'QuTarget', 'QuLetter', 'QuTargetNo', 'QuScore', 'QuGold', 'QuXnine'] as const),
    ...(['QuHits', 'QuIrmType', 'QuArrow', 'QuD1Hits', 'QuD1Score', 'QuD1Gold', 'QuD1Xnine'] as const),
  ],
  countries: ['CoId', 'CoCode', 'CoName', 'CoNameComplete'],
  target_faces: ['TfId', 'TfName'],
  divisions: ['DivId', 'DivDescription'],
  classes: ['ClId', 'ClDescription'],
} as const
type Columns = typeof PARTICIPANT_COLUMNS

export interface ParticipantTables {
  tournament: Pick<TournamentRow, 'ToType'> | null
  settled_ranks: readonly SettledRank[]
  entries: readonly (Pick<EntriesRow, Columns['entries'][number]> & Partial<Pick<EntriesRow, 'EnDob'>>)[]
  qualifications: readonly Pick<QualificationsRow, Columns['qualifications'][number]>[]
  countries: readonly Pick<CountriesRow, Columns['countries'][number]>[]
  target_faces: readonly Pick<TargetFacesRow, Columns['target_faces'][number]>[]
  divisions: readonly Pick<DivisionsRow, Columns['divisions'][number]>[]
  classes: readonly Pick<ClassesRow, Columns['classes'][number]>[]
}

/** Places sort by number and letter, those who have none behind them. */
const UNPLACED = 1_000_000_000

export function targetSortKey(target: string): number {
  const [, number, letter] = /^(\d+)([A-Z]?)$/.exec(target) ?? []
  if (number === undefined) return UNPLACED
  return 100 * Number(number) + (letter ? letter.charCodeAt(0) - 64 : 0)
}

/** Who or what something belongs to, by its id or code. */
const byCode = <Row>(rows: readonly Row[], codeOf: (row: Row) => string) =>
  new Map(rows.map((row) => [folded(codeOf(row)), row]))

/** The places of all archers in their categories, as the results show them. */
function placesOf(
  archers: ParticipantTables['entries'],
  qualifications: ReadonlyMap<number, ParticipantTables['qualifications'][number]>,
  { tournament, settled_ranks }: Pick<ParticipantTables, 'tournament' | 'settled_ranks'>,
) {
  const rows = archers.flatMap((entry) => {
    const shot = qualifications.get(entry.EnId)
    return shot ? [Object.assign({}, entry, shot, { IrmShowRank: Number(!losesRank(shot.QuIrmType)) })] : []
  })
  const categories = shownRanking(withSettledRanks(rows, settled_ranks), tournament?.ToType === BEURSAULT_TYPE)
  return new Map(categories.flatMap(({ ranking }) => ranking.map(({ entry, rank }) => [entry.EnId, rank])))
}

/** The archers of a competition, one row for each entry, as lists, the announcer and the hall show them. */
export function participantRows(tables: ParticipantTables) {
  const qualifications = new Map(tables.qualifications.map((row) => [row.QuId, row]))
  const clubs = new Map(tables.countries.map((row) => [row.CoId, row]))
  const faces = new Map(tables.target_faces.map((row) => [row.TfId, row]))
  const divisions = byCode(tables.divisions, ({ DivId }) => DivId)
  const classes = byCode(tables.classes, ({ ClId }) => ClId)
  const archers = tables.entries.filter(({ EnAthlete }) => EnAthlete !== 0)
  const places = placesOf(archers, qualifications, tables)
  const isBeursault = tables.tournament?.ToType === BEURSAULT_TYPE

  return archers.map((entry) => {
    const { EnDivision: division, EnClass: klass } = entry
    const shot = qualifications.get(entry.EnId)
    const club = clubs.get(entry.EnCountry)
    const target = shot ? targetLabel(shot) : ''
    return {
      id: entry.EnId,
      /** The licence; empty where there is none. */
      code: licenceOf(entry.EnCode),
      name: archerName(entry),
      familyName: entry.EnFirstName.trim(),
      givenName: entry.EnName.trim(),
      clubCode: club?.CoCode ?? '',
      club: club ? club.CoNameComplete || club.CoName || club.CoCode : '',
      division,
      divisionLabel: divisions.get(folded(division))?.DivDescription || division,
      klass,
      classLabel: classes.get(folded(klass))?.ClDescription || klass,
      category: division + klass,
      subClass: entry.EnSubClass,
      /** 0 for whoever is in none. */
      session: shot?.QuSession ?? 0,
      /** Such as 12A; empty for whoever has no place. */
      target,
      targetSort: targetSortKey(target),
      faceId: entry.EnTargetFace,
      face: faces.get(entry.EnTargetFace)?.TfName.trim() ?? '',
      /** Absent where nobody may see it. */
      birthDate: entry.EnDob,
      status: entry.EnStatus,
      wheelchair: entry.EnWChair === 1,
      score: shot?.QuScore ?? 0,
      /** The arrows in the scoring zones, which rank before the points at a Beursault; 0 elsewhere. */
      honours: (isBeursault && (shot?.QuD1Hits || shot?.QuArrow)) || 0,
      /** 0 for whoever has none. */
      classRank: places.get(entry.EnId) ?? 0,
      points1: shot?.QuD1Score ?? 0,
      gold1: shot?.QuD1Gold ?? 0,
      xnine1: shot?.QuD1Xnine ?? 0,
      gold: shot?.QuGold ?? 0,
      xnine: shot?.QuXnine ?? 0,
      /** Ianseo's code of an invalid result, for `irmMark`; 0 for a valid one. */
      irm: shot?.QuIrmType ?? 0,
      flags: {
        indQual: entry.EnIndClEvent === 1,
        indFinal: entry.EnIndFEvent === 1,
        teamQual: entry.EnTeamClEvent === 1,
        teamFinal: entry.EnTeamFEvent === 1,
        mixed: entry.EnTeamMixEvent === 1,
      },
    }
  })
}
export type ParticipantRow = ReturnType<typeof participantRows>[number]

type SessionTable = Pick<SessionRow, 'SesOrder' | 'SesName' | 'SesType' | 'SesFirstTarget'>

/** Sessions of finals have numbers of their own, which are those of the qualification, too. */
export const isQualification = ({ SesType }: Pick<SessionRow, 'SesType'>) => SesType === 'Q' || !SesType.trim()

export const sessionList = ({ sessions }: { sessions: readonly SessionTable[] }) =>
  sessions
    .filter(isQualification)
    .toSorted((a, b) => a.SesOrder - b.SesOrder)
    .map(({ SesOrder, SesName, SesFirstTarget }) => ({
      order: SesOrder,
      name: SesName.trim(),
      firstTarget: SesFirstTarget || 1,
    }))
export type QualificationSession = ReturnType<typeof sessionList>[number]
