/*
 * Reads divisions, classes, events and their links from the database and hands them out as plain
 * lists, along with catalogs of competition types and target faces. The lists of a competition all
 * go through one reader, which settles which competition is meant and binds its id as the query's
 * only parameter. Column lists are kept as constants that also give the row types, so what is
 * selected and what is typed stay together. The catalogs belong to no competition and are read
 * without an id.
 */
import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type { ClassesRow, DivisionsRow, EventClassRow, EventsRow, TargetsRow, TourTypesRow } from '../../db/schema'
import { notFound } from '../../errors'
import { faceOfTarget } from './face-library'

// Lists of a competition's rules for other programs.

const COLUMNS = {
  divisions: [
    ...(['DivId', 'DivTournament', 'DivDescription', 'DivViewOrder', 'DivAthlete', 'DivRecDivision'] as const),
    ...(['DivWaDivision', 'DivTourRules', 'DivIsPara'] as const),
  ],
  classes: [
    ...(['ClId', 'ClTournament', 'ClDescription', 'ClViewOrder', 'ClAgeFrom', 'ClAgeTo', 'ClValidClass'] as const),
    ...(['ClSex', 'ClAthlete', 'ClDivisionsAllowed', 'ClRecClass', 'ClWaClass', 'ClTourRules', 'ClIsPara'] as const),
  ],
  events: [
    ...(['EvCode', 'EvTeamEvent', 'EvTournament', 'EvEventName', 'EvSession', 'EvPrint', 'EvDistance'] as const),
    ...(['EvTargetSize', 'EvWaCategory', 'EvIsPara'] as const),
  ],
  eventClass: [
    ...(['EcCode', 'EcTeamEvent', 'EcTournament', 'EcClass', 'EcDivision', 'EcSubClass', 'EcNumber'] as const),
    'EcTourRules' as const,
  ],
}
/**
 * The aliases have to match the fields of `Pair`, which the compiler cannot check against SQL
 * text. The labels come from the joined divisions and classes, so a link whose division or class
 * has no row in the same competition does not appear among the pairs.
 */
const PAIR = [
  ...['EcCode AS eventCode', 'EcTeamEvent AS team', 'EcDivision AS divisionId', 'DivDescription AS divisionLabel'],
  ...['EcClass AS classId', 'ClDescription AS classLabel'],
]

interface CategoryQuestion {
  /** Without one, the current competition is meant. */
  tournamentId?: number
  /**
   * Used where `tournamentId` is missing or 0.
   */
  ToId?: number
}
interface EventQuestion extends CategoryQuestion {
  /** 0 for the events of archers alone, 1 for those of teams. */
  team?: number
}

/**
 * One row for each link of a division and a class to an event, so an event with three categories
 * appears three times.
 */
interface Pair {
  eventCode: string
  team: number
  divisionId: string
  divisionLabel: string
  classId: string
  classLabel: string
}

/**
 * A condition to append to a WHERE clause. Teams are matched by anything above 0, not just 1.
 * Without a team, or with another number, it is empty and both kinds are listed. The column goes
 * into the SQL as it stands, so it has to be a fixed name.
 */
const ofKind = (column: string, team?: number) => ({ 0: `AND ${column} = 0`, 1: `AND ${column} > 0` })[team ?? -1] ?? ''

/** Ianseo's kinds of competitions, by their codes. */
export async function readTournamentTypes(db: Database) {
  const types = await db.query<TourTypesRow>('SELECT * FROM TourTypes ORDER BY TtType').catch(noneWhereMissing)
  // Types with a blank code are left out, and the others lose their outer spaces.
  return types.flatMap(({ TtId, TtType }) => (TtType.trim() ? { id: TtId, code: TtType.trim() } : []))
}

/** A competition's categories and events. `current` names the competition where a question does not. */
export function createCategoryLists(db: Database, current: () => Promise<number | undefined>) {
  // `columns` and `rest` become part of the SQL text, so they must come from constants in the code
  // and never from a question. `rest` needs exactly one placeholder, which takes the competition's
  // id.
  async function read<Row>({ tournamentId, ToId }: CategoryQuestion, columns: readonly string[], rest: string) {
    // An id of 0 counts as none, and `current` is asked only if the question has neither id.
    const asked = tournamentId || ToId || (await current())
    // Stops before the query, so a caller can tell the lack of a competition from an empty list.
    if (!asked) throw notFound('No active tournament')
    return db.query<Row>(`SELECT ${columns.join(', ')} FROM ${rest}`, [asked])
  }

  const lists = {
    listDivisions: (question: CategoryQuestion) =>
      read<Pick<DivisionsRow, (typeof COLUMNS.divisions)[number]>>(
        question,
        COLUMNS.divisions,
        'Divisions WHERE DivTournament = ? ORDER BY DivViewOrder, DivId',
      ),

    listClasses: (question: CategoryQuestion) =>
      read<Pick<ClassesRow, (typeof COLUMNS.classes)[number]>>(
        question,
        COLUMNS.classes,
        'Classes WHERE ClTournament = ? ORDER BY ClViewOrder, ClId',
      ),

    // Archers' events come before those of teams, each sorted by name rather than by their order
    // in the competition.
    listEvents: (question: EventQuestion) =>
      read<Pick<EventsRow, (typeof COLUMNS.events)[number]>>(
        question,
        COLUMNS.events,
        `Events WHERE EvTournament = ? ${ofKind('EvTeamEvent', question.team)} ORDER BY EvTeamEvent, EvEventName`,
      ),

    // There is no ORDER BY, so callers must not rely on the order of these links.
    listEventClasses: (question: EventQuestion) =>
      read<Pick<EventClassRow, (typeof COLUMNS.eventClass)[number]>>(
        question,
        COLUMNS.eventClass,
        `EventClass WHERE EcTournament = ? ${ofKind('EcTeamEvent', question.team)}`,
      ),

    /** Which divisions enter which events with which classes, with their names. */
    listPairs: (question: EventQuestion) =>
      read<Pair>(
        question,
        PAIR,
        `EventClass JOIN Divisions ON DivId = EcDivision AND DivTournament = EcTournament
          JOIN Classes ON ClId = EcClass AND ClTournament = EcTournament
        WHERE EcTournament = ? ${ofKind('EcTeamEvent', question.team)} ORDER BY ClViewOrder, DivViewOrder, EcCode`,
      ),
  }

  return {
    ...lists,
    // The pairs are included unless the caller passes something other than 1, in which case the
    // list is empty and its join is not run. `team` narrows events, links and pairs, while
    // divisions and classes come in full.
    async getCategoryPack({ includePairs = 1, ...question }: EventQuestion & { includePairs?: number }) {
      return {
        divisions: await lists.listDivisions(question),
        classes: await lists.listClasses(question),
        events: await lists.listEvents(question),
        eventClass: await lists.listEventClasses(question),
        pairs: includePairs === 1 ? await lists.listPairs(question) : [],
      }
    },
  }
}

/** Ianseo's kinds of competitions and the faces that other programs know, with its own rows. */
export async function readRuleCatalogs(db: Database) {
  // Sorted by the table's own order, unlike `readTournamentTypes`, and types with a blank code are
  // kept.
  const types = await db.query<TourTypesRow>('SELECT * FROM TourTypes ORDER BY TtOrderBy, TtId').catch(noneWhereMissing)
  // No fallback is attached here, so a failure to read the faces rejects the whole call.
  const targets = await db.query<TargetsRow>('SELECT * FROM Targets ORDER BY TarOrder, TarId')
  return {
    tourTypes: types.map((raw) => ({
      id: raw.TtId,
      code: raw.TtType,
      label: raw.TtType,
      numDistances: raw.TtDistance,
      sortOrder: raw.TtOrderBy,
      waEquivalent: raw.TtWaEquivalent,
      raw,
    })),
    targetFaces: targets.flatMap((row) => {
      // A row that matches no known face is dropped, so this list can be shorter than the table.
      const face = faceOfTarget(row)
      if (!face) return []
      const { id, type, diameterCm, targetType } = face
      const { TarId: tarId, TarDescr: tarDescr, TarFullSize: tarFullSize, TarOrder: sortOrder } = row
      // The row type does not declare `TarArray`, hence the cast. Where the column is absent or
      // null, the text is empty.
      const tarArray = String((row as { TarArray?: string }).TarArray ?? '').toLowerCase()
      // The row's own values travel beside the common ones, so a program that works with Ianseo's
      // ids need not look them up again.
      const native = { targetType, diameter: diameterCm, tarId, tarDescr, tarArray, tarFullSize, sortOrder, raw: row }
      return [{ id, code: id, label: tarDescr || id, type, diameterCm, native }]
    }),
  }
}
