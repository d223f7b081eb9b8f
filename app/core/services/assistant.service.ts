import type { AppConfig } from '../config'
import { isRecord } from '../records'

const ASK_TIMEOUT_MS = 4000
const FEEDBACK_TIMEOUT_MS = 4000

export type Vote = 'up' | 'down'

export interface AssistantAnswer {
  answer?: string
  /** Told where the service has kept the question: only then can one vote. */
  questionId?: string
  /** Guides. */
  matches?: { pageId: string; title: string }[]
  /** Screens to open. */
  suggestedRoutes?: { label: string; route: string }[]
}

interface Asked {
  locale?: string
  /** Where the user stands. */
  route?: string | null
  /** Whether the service may keep the question. */
  logConsent?: boolean
}

/** Asks the online help. It is often out of reach, which is no fault: whatever goes wrong is no answer. */
export function createAssistantService({ appConfig }: { appConfig: Pick<AppConfig, 'assistantBaseUrl'> }) {
  const baseUrl = appConfig.assistantBaseUrl.replace(/\/$/, '')

  async function send<Answer>(path: string, body: object, patience: number): Promise<Answer | null> {
    try {
      const answer = await fetch(`${baseUrl}/api/v1/assistant/${path}`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify(body),
        cache: 'no-store',
        signal: AbortSignal.timeout(patience),
      })
      const content: unknown = answer.ok && (await answer.json())
      return isRecord(content) && content.ok === true ? (content as Answer) : null
    } catch {
      return null
    }
  }

  return {
    async ask(asked: string, { locale = 'en', route = null, logConsent = false }: Asked = {}) {
      const question = asked.trim()
      if (!baseUrl || !question) return null
      return send<AssistantAnswer>('ask', { question, locale, route, logConsent: logConsent === true }, ASK_TIMEOUT_MS)
    },

    async sendFeedback(id: string, vote: Vote) {
      const questionId = id.trim()
      if (!baseUrl || !questionId || !['up', 'down'].includes(vote)) return null
      return send<object>('feedback', { questionId, vote }, FEEDBACK_TIMEOUT_MS)
    },
  }
}
export type AssistantService = ReturnType<typeof createAssistantService>
