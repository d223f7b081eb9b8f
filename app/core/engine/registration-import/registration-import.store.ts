/*
 * Checks, carries out and writes the files of registration imports for one competition. A preview
 * and a commit both pass their request through `read` and then `validate`, which sets the parsed
 * lines against a registration book. The preview stops there and reports, while the commit
 * validates once more while it has the database to itself, refuses on any error, and then applies
 * sessions, rows, other directives and flags in that order. Extra facts are written last, from
 * what the directives handed back. The template and the export need none of this and only build
 * files.
 */
import { dayOf } from '../../days'
import type { Database } from '../../db/database'
import type { FileContent } from '../../files'
import { positive } from '../../numbers'
import type { Fields } from '../../records'
import { flag } from '../operations/fields'
import type { KnownBrackets } from '../operations/known-brackets'
import { rankingLock } from '../ranking/qualification-ranking.store'
import { extraStatements, readExtras } from '../registrations/extra-facts'
import type { RegistrationBook } from '../registrations/registration-book'
import { changeRegistrations, readRegistrationBook, readSessionPlaces } from '../registrations/registration-book.store'
import type { SeenArchers } from '../registrations/seen-archers'
import { createSessionsStore } from '../sessions/sessions.store'
import { requireTournament } from '../tournaments/tournament-details'
import { type AppliedRow, applyDirectives, applyRows, countChanges, normalizeFlags } from './apply-import'
import { validateDirectives, validateSessions } from './check-directives'
import { availableSessions, type ExistingMode, validateImportRows } from './check-rows'
import { buildExport, buildTemplate } from './export-file'
import { DIRECTIVE_LISTS, type DirectiveList } from './import-fields'
import { type ParsedImportFile, parsedFrom } from './import-file'
import { countChecked } from './import-messages'
import { parseRegistrationsImportFile } from './read-import-file'

/** What an import is asked with: its rows as an earlier check gave them. */
interface ImportRequest extends Partial<Record<DirectiveList | 'rows', Fields[]>> {
  tournamentId?: number
  existingMode?: string
  /** Unless this is false, an archer's first shoot of a category gets all flags of participation. */
  autoNormalizeParticipationFlags?: boolean
  /** Other programs wrap all of it. */
  json?: Omit<ImportRequest, 'json'>
}
interface PreviewRequest extends ImportRequest {
  file?: FileContent
  payload?: Omit<ImportRequest, 'json'>
}

/**
 * `was` and `takenBack` are split off before `read` and go straight to `changeRegistrations`, so
 * they are taken from the top level only, never from `json` or `payload`.
 */
interface CommitRequest extends ImportRequest, KnownBrackets {
  was?: SeenArchers
}

/**
 * Adds up what each line changed: affected counts of 2, 0 and 3 give 5, and an empty list gives 0.
 */
const sum = (applied: readonly { affected: number }[]) => applied.reduce((total, { affected }) => total + affected, 0)

async function read({ json, payload, ...given }: PreviewRequest) {
  // The later spread wins, so a value in `json` replaces the same one in `payload`, and both
  // replace what stands at the top level.
  const asked = { ...given, ...payload, ...json }
  // Access and locks were judged by these alone, and not by what a text holds.
  const tournamentId = positive(given.tournamentId, json?.tournamentId)
  if (!tournamentId) throw new Error('registrations.import.errors.missingTournament')
  // Anything but the exact word `upsert`, a missing mode included, counts as `insertOnly`.
  const existingMode: ExistingMode = asked.existingMode === 'upsert' ? 'upsert' : 'insertOnly'
  const { file, autoNormalizeParticipationFlags: normalizes } = asked
  // A file takes precedence: when there is one, rows and directives given beside it are not looked
  // at. Flags are normalized unless the request says otherwise, as an absent value falls back to
  // true.
  return {
    tournamentId,
    existingMode,
    normalizes: flag().read(normalizes) ?? true,
    parsed: file ? await parseRegistrationsImportFile(file) : parsedFrom(asked),
  }
}

const archersIn = ({ rows }: ParsedImportFile) => rows.map(({ licenseNumber }) => licenseNumber)

const readFirstDay = async (db: Database, tournamentId: number) =>
  dayOf((await requireTournament(db, tournamentId)).ToWhenFrom) ?? ''

/**
 * Shared by preview and commit, so that both judge the same lines alike. Each key of the result
 * holds a list of checked lines, and `hasErrors` goes through all of them: a list added here also
 * blocks a commit.
 */
async function validate(
  book: RegistrationBook,
  tournamentDate: string,
  { parsed, existingMode, normalizes }: Awaited<ReturnType<typeof read>>,
) {
  const sessionDirectives = validateSessions(book, parsed)
  const rows = await validateImportRows({ book, tournamentDate, existingMode, normalizes }, parsed.rows)
  return { rows, sessionDirectives, ...(await validateDirectives(book, parsed)) }
}
type Validated = Awaited<ReturnType<typeof validate>>

/**
 * One error in any list is enough. Warnings do not count here; a commit goes through with them and
 * reports their number.
 */
const hasErrors = (validated: Validated) => Object.values(validated).some((checked) => countChecked(checked).errors > 0)

/** Registrations of a competition as files that spreadsheet programs write and read. */
export function createRegistrationImportStore(db: Database) {
  return {
    /** Tells what an import would do, and what stands in its way. */
    async previewImportRegistrations(request: PreviewRequest) {
      const asked = await read(request)
      const { tournamentId, existingMode, parsed } = asked
      // Book and first day are read in one exclusive turn, so they belong to the same state. The
      // checks run after it has ended, which is why a commit cannot rely on what a preview found.
      const { book, firstDay } = await db.exclusive(async (db) => ({
        book: await readRegistrationBook(db, tournamentId, archersIn(parsed)),
        firstDay: await readFirstDay(db, tournamentId),
      }))
      const { rows, ...directives } = await validate(book, firstDay, asked)
      const count = (wanted: string) => rows.filter(({ resolution }) => resolution.disposition === wanted).length
      const summary = {
        ...countChecked(rows),
        created: count('created'),
        updated: count('updated'),
        skipped: count('skipped'),
      }
      // Each list gets a count under its own name plus `Summary`, so a list called
      // `teamDirectives` is counted in `teamDirectivesSummary`.
      const summaries = DIRECTIVE_LISTS.map((list) => [`${list}Summary`, countChecked(directives[list])])
      // `change` is what a commit would apply; it is dropped from the rows, as the caller gets
      // only the findings.
      return {
        tournamentId,
        existingMode,
        summary,
        rows: rows.map(({ change, ...row }) => row),
        ...(Object.fromEntries(summaries) as Record<`${DirectiveList}Summary`, ReturnType<typeof countChecked>>),
        ...directives,
        options: { sessions: availableSessions(book) },
      }
    },

    /** Registers the archers and does what the other lines say: all of it, or nothing. */
    async commitImportRegistrations({ was, takenBack, ...request }: CommitRequest) {
      // The file is parsed before the exclusive turn begins, so a long one does not hold up the
      // database.
      const asked = await read(request)
      const { tournamentId, normalizes, parsed } = asked
      return db.exclusive(async (db) => {
        const { extras, ...answer } = await changeRegistrations(
          db,
          tournamentId,
          async (book, db) => {
            // Validated against the book as it is now, since registrations may have changed after
            // the preview. The error below is thrown before this callback has written anything.
            const validated = await validate(book, await readFirstDay(db, tournamentId), asked)
            if (hasErrors(validated)) throw new Error('registrations.import.errors.blockingErrors')

            const sessionDirectives = []
            // Sessions come first, one after another, because rows and directives may refer to a
            // session that this same import creates.
            for (const { normalized } of validated.sessionDirectives) {
              const { sessionOrder, name, targetsCount } = normalized
              // Built on the callback's own `db`, not the outer one, so that sessions are written
              // along with the rest.
              const store = createSessionsStore(db)
              sessionDirectives.push(await store.upsertSessionByOrder(tournamentId, sessionOrder, name, targetsCount))
            }
            // The book was read before the sessions were written. Without this, the steps below
            // would work with the old places.
            book.sessions = await readSessionPlaces(db, tournamentId)

            // Rows go before directives, which may speak of archers that are registered only here.
            // Flags come last, as they depend on the rows applied.
            const rows = await applyRows(book, validated.rows)
            const { extras, ...directives } = await applyDirectives(book, validated)
            const normalized = normalizes ? await normalizeFlags(book, rows) : 0
            return { rows, sessionDirectives, ...directives, extras, normalized, checked: validated.rows }
          },
          { archerCodes: archersIn(parsed), was, takenBack },
        )
        // Whoever is new has an id by now.
        await db.transaction(extraStatements(await readExtras(db, tournamentId), extras))
        return summarize(answer)
      }, rankingLock(tournamentId))
    },

    /** A file with an example of all that can be imported. */
    buildImportTemplate: async () => buildTemplate(),

    /** All registrations of a competition, to be changed elsewhere and imported again. */
    exportRegistrations: (tournamentId: number) =>
      db.exclusive(async (db) => {
        const { ToCode } = await requireTournament(db, tournamentId)
        // No archer codes are passed, unlike in an import, because the export is to hold
        // everybody.
        const book = await readRegistrationBook(db, tournamentId)
        return buildExport(book, await readExtras(db, tournamentId), ToCode)
      }),
  }
}
export type RegistrationImportStore = ReturnType<typeof createRegistrationImportStore>

type Applied = Awaited<ReturnType<typeof applyDirectives>>

function summarize({
  rows,
  normalized,
  checked,
  ...directives
}: Omit<Applied, 'extras'> & {
  rows: AppliedRow[]
  normalized: number
  checked: Validated['rows']
  sessionDirectives: { disposition: string }[]
}) {
  const { sessionDirectives, teamDirectives, targetDirectives, addressDirectives, simpleDirectives } = directives
  const count = (list: readonly { status: string }[], wanted: string) =>
    list.filter(({ status }) => status === wanted).length
  // Sessions carry a `disposition` instead of a `status`; renaming it lets `count` serve for them
  // too.
  const sessions = sessionDirectives.map(({ disposition }) => ({ status: disposition }))
  // If three rows are created and one of them has a `before`, `processed` is 3 but `created` is 2.
  // Teams are counted by line, the other directives by what they affected.
  return {
    ok: true,
    summary: {
      // A second row of one archer registers nobody else.
      created: rows.filter((row) => row.status === 'created' && !('before' in row && row.before)).length,
      updated: count(rows, 'updated'),
      ...countChanges(rows),
      skipped: count(rows, 'skipped'),
      processed: rows.length,
      normalized,
      warnings: countChecked(checked).warnings,
      sessionsCreated: count(sessions, 'created'),
      sessionsUpdated: count(sessions, 'updated'),
      teamsAssigned: teamDirectives.length,
      targetsAssigned: sum(targetDirectives),
      addressesAssigned: sum(addressDirectives),
      simpleAssigned: sum(simpleDirectives),
    },
    rows: rows.map((row) => {
      // Rows without a registration are passed on as they are. From the others, the whole records
      // `registration` and `before` are taken out, and both ids are the same `EnId`.
      if (!('registration' in row)) return row
      const { registration, before, ...result } = row
      return { ...result, entryId: registration.EnId, qualificationId: registration.EnId }
    }),
    ...directives,
  }
}
