import { randomUUID } from 'node:crypto'
import { codedError } from '../../app/core/errors'
import type { Fields } from '../../app/core/records'

interface Payment {
  payer: { kind: 'person' | 'club'; key: string } | { kind: 'group'; keys: readonly string[] }
  sessions?: readonly number[]
  method?: string
  amountCents?: number
  reference?: string
  /** Stays as it was for what is sent again. */
  clientId?: string
}

type Cards = { session: number; target: number } | { scan: string } | { quId: number }

/** What stands in the codes that screens show: "marwen-pair:ABCD2345@http://192.168.1.20:8080". */
function readQr(text: string) {
  const [, kind = '', code = '', address = ''] = /^marwen-(pair|join):(\w+)@(https?:.+)$/.exec(text) ?? []
  if (!kind) throw new Error(`${text} pairs no phone`)
  return { kind, code, apiBaseUrl: `${address.replace(/\/+$/, '')}/api/v1` }
}

/** A phone with the companion app and a token. A refusal is thrown with its code and status. */
export function createCompanionApp(apiBaseUrl: string, token = '') {
  async function ask(method: string, path: string, body?: object) {
    const response = await fetch(apiBaseUrl + path, {
      method,
      headers: { ...(token && { Authorization: `Bearer ${token}` }), 'Content-Type': 'application/json' },
      body: body && JSON.stringify(body),
    })
    const { ok, data, error } = await response.json()
    if (!ok) throw codedError(error.code, error.message, { ...error, status: response.status })
    return data
  }
  const competition = (id: number) => `/app/tournaments/${id}`

  return {
    token,
    ask,
    account: () => ask('GET', '/app/me'),
    leave: () => ask('POST', '/app/logout'),

    competitions: async () => (await ask('GET', '/app/tournaments')).items,
    summary: (id: number) => ask('GET', `${competition(id)}/summary`),
    details: (id: number) => ask('GET', `${competition(id)}/details`),
    live: (id: number, session = 0) => ask('GET', `${competition(id)}/live?session=${session}`),

    cards: async (id: number, asked: Cards) =>
      (
        await ask(
          'GET',
          `${competition(id)}/scoring?${new URLSearchParams(asked as unknown as Record<string, string>)}`,
        )
      ).archers,
    /** Sends all arrows of a distance as printed on the keys. */
    score: (tournamentId: number, qualificationId: number, distance: number, arrows: readonly string[]) =>
      ask('POST', '/zedazire/qualification-score', { tournamentId, qualificationId, distance, arrows }),
    /** Marks a distance as compared with its paper. */
    check: async (id: number, quId: number, distance: number, checked = true) =>
      (await ask('POST', `${competition(id)}/scorecards/${quId}/check`, { distance, checked })).archers[0],

    desk: (id: number) => ask('GET', `${competition(id)}/greffe`),
    welcome: (id: number, key: string, checkedIn = true) =>
      ask('POST', `${competition(id)}/greffe/checkin`, { key, checkedIn }),
    tick: (id: number, key: string, documentId: string, checked = true) =>
      ask('POST', `${competition(id)}/greffe/documents`, { key, documentId, checked }),
    pay: (id: number, { clientId = randomUUID(), ...payment }: Payment) =>
      ask('POST', `${competition(id)}/greffe/payments`, { clientId, ...payment }),
    cancel: (id: number, payment: string) => ask('POST', `${competition(id)}/greffe/payments/${payment}/cancel`),
  }
}
export type CompanionApp = ReturnType<typeof createCompanionApp>

/** Pairs a phone by a code as it scans it; an invitation takes whoever holds a Marwen account. */
export async function pairCompanionApp(qr: string, sent: Fields = {}): Promise<CompanionApp> {
  const { kind, code, apiBaseUrl } = readQr(qr)
  const { token } = await createCompanionApp(apiBaseUrl).ask('POST', `/app/${kind}`, { code, ...sent })
  return createCompanionApp(apiBaseUrl, token)
}
