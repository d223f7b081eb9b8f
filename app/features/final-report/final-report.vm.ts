import { finalReportOperations } from '../../core/engine/final-report/final-report.operations'
import type { Answers } from '../../core/engine/final-report/final-report.store'
import { type Answer, type ReportQuestion, storedAnswer } from '../../core/engine/final-report/questions'
import { failureText } from '../../core/i18n/failures'
import { keptDrafts } from '../../core/storage/kept-drafts'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'

/** A text that its user has not left yet, and what stood there when it was begun. */
interface Draft {
  answer: string
  before: string
}

const withAnswers = (questions: readonly ReportQuestion[], answers: Answers = {}) =>
  questions.map((question) =>
    Object.hasOwn(answers, question.id)
      ? { ...question, answer: storedAnswer(question.type, answers[question.id]!) }
      : question,
  )

export async function createFinalReportViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const service = locator.get('repositoryFactory').create('finalReport')
  const printsService = locator.get('printsService')
  const competition = await followCompetition(
    locator,
    async (tournamentId) => {
      const [tournament, { questions }] = await Promise.all([
        tournamentService.getTournamentById(tournamentId),
        service.report(tournamentId),
      ])
      return { tournament, questions }
    },
    {
      unsaved: {
        finalReport: { save: ({ questions }, _id, { answers }) => ({ questions: withAnswers(questions, answers) }) },
      },
    },
  )
  if (!competition) return null
  const { i18n, toastService, saveService, tournamentId, user, state, may } = competition

  const drafts = keptDrafts<Draft>('typed-answers', tournamentId, user)
  const saves = () => saveService.of('finalReport', 'save').filter(({ args: [id] }) => id === tournamentId)

  /** Saves an answer over the one that its user has seen there. */
  function answer({ id, type, question }: ReportQuestion, given: Answer, before: string) {
    drafts.set(id, undefined)
    const next = storedAnswer(type, given)
    if (next === before) return
    const change = { answers: { [id]: next }, was: { answers: { [id]: before } } }
    saveService.save('finalReport', 'save', [tournamentId, change], { label: `${id} · ${question}` })
  }

  function saveDrafts() {
    for (const question of state.questions) {
      const draft = drafts.get(question.id)
      if (draft) answer(question, draft.answer, draft.before)
    }
  }
  // Left by a page that was closed in the middle of a text.
  saveDrafts()

  /** Completes once all is stored, and fails with the reason why something is not. */
  async function storeAll() {
    saveDrafts()
    await saveService.whenIdle()
    const left = saves()
    // Behind another one that nobody answers, it has not been sent.
    if (left.length) throw [...left, ...saveService.list()].find(({ error }) => error)?.error
  }

  const { t } = i18n
  function tellFailure(error: Error) {
    if (!saves().length) toastService.error(error)
    else toastService.error(t('finalReport.notSaved', 'Not all answers are saved.'), failureText(error, i18n))
  }

  return {
    ...competition,
    mayWrite: may(finalReportOperations.save),
    saves,
    answer,

    /** The questions with all that was answered here, even what was refused. */
    questions: () => saves().reduce((shown, { args: [, { answers }] }) => withAnswers(shown, answers), state.questions),

    /** Keeps a text while it is being typed. */
    type: ({ id }: ReportQuestion, answer: string, before: string) => drafts.set(id, { answer, before }),

    save: () => storeAll().then(() => toastService.success(t('finalReport.saved', 'Saved.')), tellFailure),

    /** Prints what is stored, and nothing while an answer is not. */
    print: () =>
      printsService
        .printFinalReport(tournamentId, async () => {
          await storeAll()
          return service.report(tournamentId)
        })
        .catch(tellFailure),
  }
}
export type FinalReportViewModel = NonNullable<Awaited<ReturnType<typeof createFinalReportViewModel>>>
