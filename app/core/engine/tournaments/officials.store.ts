/*
 * Keeps the officials of a competition in `TournamentInvolved` and answers them joined with their
 * type and country. What a caller sends goes through `readOfficial` and then `rowFor`, which fills
 * gaps from the licence base, before it is written. Each change reads the present officials, lets
 * `requireSeen` compare them with what the caller saw, and then writes, all within one exclusive
 * section per competition. Creating a chairman where there is one already becomes an update of
 * that one's row.
 */
import type { Database } from '../../db/database'
import { currentSqlDateTime } from '../../db/date-time'
import { takeIds } from '../../db/ids'
import { noneWhereMissing } from '../../db/missing'
import type { CountriesRow, InvolvedTypeRow, LookUpEntriesRow, TournamentInvolvedRow } from '../../db/schema'
import { deleteRows, insertRow, placeholders, updateRows } from '../../db/statements'
import { badRequest, notFound } from '../../errors'
import { findArchers } from '../archers/archer-search'
import { storedName } from '../names'
import { requireSeen } from '../operations/seen'
import { JUDGE_TYPES, OFFICIAL_TYPES, type OfficialInput, type OfficialValues, readOfficial } from './official-input'

const TYPE_KEYS: Record<number, 'responsible' | 'deputy' | undefined> = {
  [JUDGE_TYPES.responsible]: 'responsible',
  [JUDGE_TYPES.deputy]: 'deputy',
}

type OfficialRow = TournamentInvolvedRow &
  Partial<Pick<InvolvedTypeRow, 'ItDescription'> & Pick<CountriesRow, 'CoCode' | 'CoName' | 'CoNameComplete'>>

/**
 * Types without a key of their own, a jury member of type 10 for instance, get `additional` here
 * as well, so `typeKey` does not tell them from judges of type 1; `typeId` does.
 */
const officialOf = (row: OfficialRow) => ({
  id: row.TiId,
  tournamentId: row.TiTournament,
  typeId: row.TiType,
  typeKey: TYPE_KEYS[row.TiType] ?? 'additional',
  typeDescription: row.ItDescription?.trim() ?? '',
  license: row.TiCode.trim(),
  firstName: row.TiGivenName.trim(),
  lastName: row.TiName.trim(),
  displayName: storedName(row.TiName, row.TiGivenName),
  countryId: row.TiCountry,
  countryCode: row.CoCode ?? '',
  countryName: row.CoNameComplete || row.CoName || row.CoCode || '',
  gender: row.TiGender,
})
export type Official = ReturnType<typeof officialOf>

/** As many as a list shows at a glance. */
const MOST_FOUND = 20

/**
 * A licence may have several rows; the one marked as default is preferred, and the names settle
 * the order among the rest.
 */
const findLicence = (db: Database, code: string) =>
  db
    .query<LookUpEntriesRow>(
      'SELECT * FROM LookUpEntries WHERE LueCode = ? ORDER BY LueDefault DESC, LueFamilyName, LueName LIMIT 1',
      [code],
    )
    .catch(noneWhereMissing)

/**
 * An id above 0 decides alone: if the competition has no such country the answer is 0, and the
 * code is not tried. With id 0 and code `fra`, the country `FRA` of this competition is looked
 * for.
 */
async function countryOf(db: Database, tournamentId: number, id: number, code: string): Promise<number> {
  const [country] = await db.query<{ CoId: number }>(
    `SELECT CoId FROM Countries WHERE CoTournament = ? AND ${id ? 'CoId = ?' : 'UPPER(CoCode) = ?'}`,
    [tournamentId, id || code.toUpperCase()],
  )
  return country?.CoId ?? 0
}

/** The row of an official. Whoever is named by a licence alone gets the rest from the licence base. */
async function rowFor(db: Database, tournamentId: number, official: OfficialValues) {
  const { license, firstName, lastName, countryId, countryCode } = official
  // The licence base is asked only if a name is missing. With both names given, a missing gender
  // becomes 0 and a missing country is not filled in from there.
  const [known] = license && !(firstName && lastName) ? await findLicence(db, license) : []
  // Empty names give way to those of the licence, but a gender of 0 counts as given:
  // `readOfficial` leaves it undefined when nothing was said, and only then does the licence's own
  // come in.
  const row = {
    TiType: official.typeId,
    TiCode: license,
    TiCodeLocal: official.licenseLocal,
    TiName: lastName || (known?.LueFamilyName ?? ''),
    TiGivenName: firstName || (known?.LueName ?? ''),
    TiGender: official.gender ?? known?.LueSex ?? 0,
    TiCountry: await countryOf(db, tournamentId, countryId, countryCode || (known?.LueCountry ?? '')),
    TiTimeStamp: currentSqlDateTime(),
  }
  if (!row.TiName && !row.TiGivenName) throw badRequest('Judge first name or last name is required')
  return row
}

/** The judges of a competition and everyone else who has an office there. */
export function createOfficialsStore(db: Database) {
  // Without this, two callers could both find no chairman and each add one. The work must use the
  // `db` it is handed. `createJudge` may reach `updateJudge` from inside, which asks for the same
  // name once more.
  const alone = <Answer>(tournamentId: number, work: (db: Database) => Promise<Answer>) =>
    db.exclusive(work, `officials/${tournamentId}`)

  /** The chairman of judges comes first, then the deputies. */
  async function listOfficials(tournamentId: number): Promise<Official[]> {
    // A comparison yields 1 or 0, so sorting it downwards puts the matching type first; `TiId`
    // keeps people of the same name in a steady order. The left joins keep officials whose type or
    // country is unknown.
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

  // Searches the competition's own list, so the id of an official from another competition is not
  // found.
  async function getJudge(tournamentId: number, judgeId: number): Promise<Official> {
    const found = (await listOfficials(tournamentId)).find(({ id }) => id === judgeId)
    if (!found) throw notFound('Judge not found')
    return found
  }

  return {
    async listInvolvedTypes(): Promise<Pick<InvolvedTypeRow, 'ItId' | 'ItDescription'>[]> {
      const rows = await db
        .query<InvolvedTypeRow>('SELECT ItId, ItDescription FROM InvolvedType ORDER BY ItId')
        .catch(noneWhereMissing)
      const named = rows
        .map((row) => ({ ...row, ItDescription: row.ItDescription.trim() }))
        .filter(({ ItId, ItDescription }) => ItId > 0 && ItDescription)
      // If no usable type is left after the filter, the built-in ones are offered.
      return named.length
        ? named
        : OFFICIAL_TYPES.map(({ id, description }) => ({ ItId: id, ItDescription: description }))
    },

    // Officials of other types, such as speakers, appear in `allJudges` alone.
    async getJudges(tournamentId: number) {
      const allJudges = await listOfficials(tournamentId)
      return {
        responsibleJudge: allJudges.find(({ typeId }) => typeId === JUDGE_TYPES.responsible) ?? null,
        deputyJudges: allJudges.filter(({ typeId }) => typeId === JUDGE_TYPES.deputy),
        additionalJudges: allJudges.filter(({ typeId }) => typeId === JUDGE_TYPES.additional),
        allJudges,
      }
    },

    /** People of the licence base in whom every word occurs, with their club as the competition knows it. */
    async searchJudges(tournamentId: number, { q }: { q?: string }) {
      if (!q?.trim()) return []
      const found = await findArchers(db, { q, limit: MOST_FOUND })
      const codes = [...new Set(found.map(({ LueCountry }) => LueCountry.toUpperCase()))]
      const countries = await db.query<CountriesRow>(
        `SELECT * FROM Countries WHERE CoTournament = ? AND UPPER(CoCode) IN (${placeholders(codes)})`,
        [tournamentId, ...codes],
      )
      // Ianseo's own base has a row for each category in which somebody shoots.
      const people = new Map(found.map((archer) => [`${archer.LueIocCode} ${archer.LueCode}`, archer]))
      // The map keeps the last row found for each licence, at the position of the first.
      return [...people.values()].map(({ LueCode, LueFamilyName, LueName, LueSex, LueCountry }) => {
        // A club that the competition does not have gives id 0 and empty texts, even if the
        // licence names one.
        const country = countries.find(({ CoCode }) => CoCode.toUpperCase() === LueCountry.toUpperCase())
        return {
          license: LueCode,
          firstName: LueName,
          lastName: LueFamilyName,
          displayName: storedName(LueFamilyName, LueName),
          gender: LueSex,
          countryId: country?.CoId ?? 0,
          countryCode: country?.CoCode ?? '',
          countryName: country?.CoNameComplete || country?.CoName || country?.CoCode || '',
        }
      })
    },

    getJudge,

    /** A competition has one chairman of judges: a second one takes the place of the first. */
    createJudge: (tournamentId: number, input: OfficialInput): Promise<Official> =>
      alone(tournamentId, async (db) => {
        // Built anew on the `db` of the exclusive section, so that its reads and writes belong to
        // it.
        const store = createOfficialsStore(db)
        const official = readOfficial(input, JUDGE_TYPES.additional)
        const { responsibleJudge } = await store.getJudges(tournamentId)
        if (official.typeId === JUDGE_TYPES.responsible && responsibleJudge) {
          requireSeen({ responsibleJudge: responsibleJudge.displayName }, input)
          // The existing row is overwritten and keeps its id. `typeId` comes last and is the first
          // name `readOfficial` tries, so it outranks a role in the input.
          return store.updateJudge(tournamentId, responsibleJudge.id, { ...input, typeId: JUDGE_TYPES.responsible })
        }
        const row = await rowFor(db, tournamentId, official)
        const TiId = await takeIds(db, 'TournamentInvolved')
        await db.transaction([insertRow('TournamentInvolved', { TiId, TiTournament: tournamentId, ...row })])
        return store.getJudge(tournamentId, TiId)
      }),

    updateJudge: (tournamentId: number, judgeId: number, input: OfficialInput): Promise<Official> =>
      alone(tournamentId, async (db) => {
        const store = createOfficialsStore(db)
        const { allJudges } = await store.getJudges(tournamentId)
        const stored = allJudges.find(({ id }) => id === judgeId)
        if (!stored) throw notFound('Judge not found')
        // Leaves out the official being changed, so that a chairman who is merely edited is not
        // taken for his own predecessor.
        const chairman = allJudges.find(({ id, typeId }) => typeId === JUDGE_TYPES.responsible && id !== judgeId)
        requireSeen({ ...stored, responsibleJudge: chairman?.displayName }, input)
        const key = { TiId: judgeId, TiTournament: tournamentId }
        // `Official` does not carry the local licence code. It is fetched here so that an input
        // without one does not lose it.
        const [own] = await db.query<Pick<TournamentInvolvedRow, 'TiCodeLocal'>>(
          'SELECT TiCodeLocal FROM TournamentInvolved WHERE TiId = ?',
          [judgeId],
        )
        // A type that cannot be read falls back to the stored one.
        const official = readOfficial(input, stored.typeId, { ...stored, licenseLocal: own?.TiCodeLocal })
        const row = await rowFor(db, tournamentId, official)
        const others = {
          sql: 'DELETE FROM TournamentInvolved WHERE TiTournament = ? AND TiType = ? AND TiId <> ?',
          params: [tournamentId, JUDGE_TYPES.responsible, judgeId],
        }
        // The new row's type decides: whoever is chairman afterwards displaces any other, while
        // deputies and the rest stay. One transaction for both, so that a failed update does not
        // leave the competition without its chairman.
        await db.transaction([
          ...(row.TiType === JUDGE_TYPES.responsible ? [others] : []),
          updateRows('TournamentInvolved', row, key),
        ])
        return store.getJudge(tournamentId, judgeId)
      }),

    /** A new chairman may have taken the place of the official who is meant. */
    deleteJudge: (tournamentId: number, judgeId: number, { was }: { was?: Partial<Official> } = {}) =>
      alone(tournamentId, async (db) => {
        const { allJudges } = await createOfficialsStore(db).getJudges(tournamentId)
        // An official who is already gone is compared as an empty one instead of being answered
        // with `notFound`.
        requireSeen<Partial<Official>>(allJudges.find(({ id }) => id === judgeId) ?? {}, { was })
        // With the competition in the key, an id from another one deletes nothing.
        await db.transaction([deleteRows('TournamentInvolved', { TiId: judgeId, TiTournament: tournamentId })])
        return { ok: true, id: judgeId, tournamentId }
      }),
  }
}
export type OfficialsStore = ReturnType<typeof createOfficialsStore>
