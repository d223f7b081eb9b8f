import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type { CountriesRow, InvolvedTypeRow, TournamentInvolvedRow } from '../../db/schema'

/** Those of Ianseo's types of officials that are judges. */
export const JUDGE_TYPES = { additional: 1, responsible: 5, deputy: 20 }

const TYPE_KEYS: Record<number, 'responsible' | 'deputy' | undefined> = {
  [JUDGE_TYPES.responsible]: 'responsible',
  [JUDGE_TYPES.deputy]: 'deputy',
}

type OfficialRow = TournamentInvolvedRow &
  Partial<Pick<InvolvedTypeRow, 'ItDescription'> & Pick<CountriesRow, 'CoCode' | 'CoName' | 'CoNameComplete'>>

const officialOf = (row: OfficialRow) => ({
  id: row.TiId,
  tournamentId: row.TiTournament,
  typeId: row.TiType,
  typeKey: TYPE_KEYS[row.TiType] ?? 'additional',
  typeDescription: row.ItDescription?.trim() ?? '',
  license: row.TiCode.trim(),
  firstName: row.TiGivenName.trim(),
  lastName: row.TiName.trim(),
  displayName: `${row.TiName.trim()} ${row.TiGivenName.trim()}`.trim(),
  countryId: row.TiCountry,
  countryCode: row.CoCode ?? '',
  countryName: row.CoNameComplete || row.CoName || row.CoCode || '',
  gender: row.TiGender,
})
export type Official = ReturnType<typeof officialOf>

/** The judges of a competition and everyone else who has an office there. */
export function createOfficialsStore(db: Database) {
  /** The chairman of judges comes first, then the deputies. */
  async function listOfficials(tournamentId: number): Promise<Official[]> {
    const rows = await db
      .query<OfficialRow>(
        `SELECT TournamentInvolved.*, ItDescription, CoCode, CoName, CoNameComplete
         FROM TournamentInvolved LEFT JOIN InvolvedType ON ItId = TiType
           LEFT JOIN Countries ON CoId = TiCountry AND CoTournament = TiTournament
         WHERE TiTournament = ?
         ORDER BY TiType = ? DESC, TiType = ? DESC, TiName, TiGivenName, TiId`,
        [tournamentId, JUDGE_TYPES.responsible, JUDGE_TYPES.deputy],
      )
      .catch(noneWhereMissing)
    return rows.map(officialOf)
  }

  return {
    async getJudges(tournamentId: number) {
      const allJudges = await listOfficials(tournamentId)
      return {
        responsibleJudge: allJudges.find(({ typeId }) => typeId === JUDGE_TYPES.responsible) ?? null,
        deputyJudges: allJudges.filter(({ typeId }) => typeId === JUDGE_TYPES.deputy),
        additionalJudges: allJudges.filter(({ typeId }) => typeId === JUDGE_TYPES.additional),
        allJudges,
      }
    },
  }
}
export type OfficialsStore = ReturnType<typeof createOfficialsStore>
