import type { Database } from '../../db/database'
import { type Fields, recordOf } from '../../records'
import { readCards } from '../badges/cards.store'
import type { Call } from './journal'

// Competitions number screens, pages, faces and models by themselves, each by the next number. Somebody may add another
// one on the web while a linked computer is away: what that adds gets a number that nobody else takes.

/** Far beyond those that are counted. */
const drawn = () => 1_000_000 + Math.floor(Math.random() * 1_000_000_000)

/** Models have no more numbers than these. */
const MOST_MODELS = 255

async function freeModel(db: Database, tournamentId: number, type: unknown) {
  const taken = new Set(
    (await readCards(db, tournamentId)).flatMap((card) => (card.type === type ? [card.number] : [])),
  )
  const free = Array.from({ length: MOST_MODELS }, (_, index) => index + 1).filter((number) => !taken.has(number))
  return free[Math.floor(Math.random() * free.length)]
}

type Numbering = (sent: Fields, db: Database, tournamentId: number) => Fields | Promise<Fields>

const byId: Numbering = (sent) => ({ id: drawn(), ...sent })

/** By domain and name. */
const NUMBERING: Readonly<Record<string, Readonly<Record<string, Numbering>>>> = {
  tv: { addRule: byId, addPage: byId },
  rules: {
    setRules: (sent) =>
      sent.kind === 'target-face' && sent.action === 'create'
        ? { ...sent, fields: { TfId: drawn(), ...recordOf(sent.fields) } }
        : sent,
  },
  badges: {
    saveCard: async (sent, db, tournamentId) =>
      // Should another one have it nevertheless, that one stays.
      sent.number ? sent : { ...sent, number: await freeModel(db, tournamentId, sent.type), was: { name: '' } },
  },
}

/** The call with a number for what it adds. */
export async function withOwnNumber<Given extends Call>(db: Database, call: Given): Promise<Given> {
  const numbered = NUMBERING[call.domain]?.[call.name]
  if (!numbered) return call
  const sent = await numbered(recordOf(call.args.at(-1)), db, Number(call.args[0]))
  return { ...call, args: [...call.args.slice(0, -1), sent] }
}
