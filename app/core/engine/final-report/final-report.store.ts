/*
 * Reads the questions that concern a competition together with its answers, and saves answers to
 * them. Saving reads the report again, brings the given answers into their stored form, checks
 * them against what the writer had seen, and only then writes.
 */
import type { Database } from '../../db/database'
import type { FinalReportQRow } from '../../db/schema'
import { upsertRow } from '../../db/statements'
import { requireSeen } from '../operations/seen'
import { type Answer, type FinalReport, hasOptions, isHeading, partsOf, storedAnswer } from './questions'

/** By the ids of their questions. */
export type Answers = Readonly<Record<string, Answer>>

async function readReport(db: Database, tournamentId: number): Promise<FinalReport> {
  // A question concerns a competition when its status and the category have a bit in common. The
  // left join keeps questions without an answer; an unknown competition gives no rows, hence an
  // empty report.
  const rows = await db.query<FinalReportQRow & { answer: string | null }>(
    `SELECT FinalReportQ.*, FraAnswer AS answer FROM Tournament
       JOIN FinalReportQ ON (FrqStatus & ToCategory) > 0
       LEFT JOIN FinalReportA ON FraQuestion = FrqId AND FraTournament = ToId
     WHERE ToId = ? ORDER BY FrqId`,
    [tournamentId],
  )
  const questions = rows.map(({ FrqId, FrqType, FrqQuestion, FrqTip, FrqOptions, answer }) => ({
    id: String(FrqId),
    type: Number(FrqType),
    question: FrqQuestion ?? '',
    tip: FrqTip ?? '',
    options: hasOptions(Number(FrqType)) ? partsOf(FrqOptions ?? '') : [],
    // Ianseo stores the line ends that its forms send; a field on a page gives them back as one character.
    answer: (answer ?? '').replaceAll('\r\n', '\n'),
  }))
  return { questions }
}

/** What the judges answer after a competition. Ianseo keeps the questions, the same for all competitions. */
export function createFinalReportStore(db: Database) {
  return {
    report: (tournamentId: number) => readReport(db, tournamentId),

    /** Writes the answers that are given, and leaves all others. */
    save: (tournamentId: number, { answers = {}, was }: { answers?: Answers; was?: { answers?: Answers } }) =>
      db.exclusive(async (db) => {
        // The inner `db` hides the outer one, so that the reading, the check and the writing
        // belong to the same exclusive run for this competition.
        const { questions } = await readReport(db, tournamentId)
        const inquiries = questions.filter((question) => !isHeading(question))
        // Going through the questions, not through what was given, drops unknown ids and headings
        // without an error.
        const asStored = (given: Answers = {}) =>
          Object.fromEntries(
            inquiries
              .filter(({ id }) => Object.hasOwn(given, id))
              .map(({ id, type }) => [id, storedAnswer(type, given[id]!)]),
          )
        // Both sides take the same form, so a list `['Rain', 'Wind']` and the text `Rain|Wind`
        // count as equal.
        const [next, before] = [asStored(answers), asStored(was?.answers)]
        const stored = Object.fromEntries(inquiries.map(({ id, answer }) => [id, answer]))
        // This must come before the statements: it throws when somebody else has changed an answer
        // meanwhile.
        requireSeen({ answers: stored }, { answers: next, was: { answers: before } })
        // An emptied answer is written as an empty text; its row is not deleted.
        const statements = Object.entries(next).map(([FraQuestion, FraAnswer]) =>
          upsertRow(db.dialect, 'FinalReportA', { FraQuestion, FraTournament: tournamentId, FraAnswer }, [
            'FraQuestion',
            'FraTournament',
          ]),
        )
        if (!statements.length) return { questions }
        await db.transaction(statements)
        // `questions` still holds the answers from before the writing.
        return readReport(db, tournamentId)
      }, `final-report/${tournamentId}`),
  }
}
export type FinalReportStore = ReturnType<typeof createFinalReportStore>
