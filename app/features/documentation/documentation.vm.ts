import type { AssistantAnswer, Vote } from '../../core/services/assistant.service'
import type { GuideEntry } from '../../core/services/doc.service'
import type { ServiceLocator } from '../../core/ui/services'
import { guidesFor, searchGuides } from './guides'
import { createTicks } from './ticks'

const guideAsked = () => new URLSearchParams(location.hash.split('?')[1]).get('page')?.trim() ?? ''

/** One visit of the guides: their list, or the one that the address names. */
export async function createDocumentationViewModel(locator: ServiceLocator) {
  const i18n = locator.get('i18n')
  const docService = locator.get('docService')
  const assistantService = locator.get('assistantService')
  const settingsService = locator.get('settingsService')
  const router = locator.get('router')

  const pageId = guideAsked()
  const edition = { locale: i18n.getLocale() }
  const [manifest, page] = await Promise.all([
    docService.loadManifest(edition),
    pageId ? docService.loadPage(pageId, edition) : null,
  ])
  if (pageId) locator.get('onboardingService').markGuideViewed(pageId)
  const pages: readonly GuideEntry[] = Array.isArray(manifest.pages) ? manifest.pages : []

  const state = {
    search: '',
    /** The guides that fit a question to which nobody has an answer. */
    found: undefined as GuideEntry[] | undefined,
    ask: {
      question: '',
      loading: false,
      result: null as AssistantAnswer | null,
      attempted: false,
      feedbackSent: false,
    },
  }

  const setSearch = (text: string) => Object.assign(state, { search: text, found: undefined })

  return {
    i18n,
    pages,
    pageId,
    page,
    state,
    ticks: createTicks(),
    /** What its reader may not open would only lead him home. */
    isOpen: (route: string) => router.accessTo(route) === 'open',

    getFilteredPages: () => state.found ?? searchGuides(pages, state.search),
    getAdjacentPages() {
      const index = pages.findIndex(({ id }) => id === pageId)
      return index < 0 ? {} : { prev: pages[index - 1], next: pages[index + 1] }
    },
    setSearch,

    async askQuestion(asked: string) {
      const question = asked.trim()
      const ask = { question, loading: Boolean(question), result: null, attempted: true, feedbackSent: false }
      // The question before it has nothing to say any more.
      if (state.found) setSearch('')
      Object.assign(state, { ask })
      if (!question) return
      const { assistantShareQuestions: logConsent } = settingsService.getSettings()
      const route = location.hash
      const result = await assistantService.ask(question, { locale: i18n.getLocale(), route, logConsent })
      // A newer question has taken its place.
      if (state.ask !== ask) return
      Object.assign(ask, { result: result?.answer ? result : null, loading: false })
      // In the search field it says why other guides are gone, and can be cleared.
      if (!ask.result) Object.assign(state, { search: question, found: guidesFor(pages, question) })
    },
    async sendFeedback(vote: Vote) {
      const { ask } = state
      if (!ask.result?.questionId) return
      await assistantService.sendFeedback(ask.result.questionId, vote)
      ask.feedbackSent = true
    },
  }
}
export type DocumentationViewModel = Awaited<ReturnType<typeof createDocumentationViewModel>>
