/*
 * Works out the desk as it will be after a save, from the arguments of the matching call of the
 * Api. The functions skip the first argument, take the current desk and return a new bundle; the
 * one given is copied and not changed. Records of persons and the config are merged field by
 * field, while payments go through the same steps of the payments engine as their order and the
 * ledger require.
 */
import type { DeskRows, GreffeBundle } from '../../core/engine/greffe/bundle'
import { personKey } from '../../core/engine/greffe/bundle'
import { buildGreffeLedger } from '../../core/engine/greffe/ledger'
import {
  completePayment,
  deskOfPayer,
  handedInAgain,
  paidFromCredit,
  withPayment,
} from '../../core/engine/greffe/payments'
import type { DeskConfig, DeskRecord } from '../../core/engine/greffe/records'
import type { Api } from '../../core/engine/operations/domains'
import { joinFields } from '../../core/records'

export interface Desk {
  tournament: DeskRows['tournament']
  bundle: GreffeBundle
}

type Args<Name extends keyof Api['greffe']> = Parameters<Api['greffe'][Name]>

/**
 * One person can have several entries, so a change to the person has to reach all these ids.
 */
const entriesOf = ({ entries }: GreffeBundle, key?: string) =>
  entries.filter((entry) => personKey(entry) === key).map(({ id }) => id)

/**
 * A person without a record yet starts from an empty one, as spreading undefined gives an empty
 * object.
 */
function withRecord(bundle: GreffeBundle, key: string, record: DeskRecord): GreffeBundle {
  const persons = { ...bundle.persons, [key]: joinFields({ ...bundle.persons[key] }, { ...record }) }
  return { ...bundle, persons }
}

/** How the desk is once a save is stored, so that ticks and balances are right at once. */
export const unsaved = {
  greffe: {
    savePerson({ bundle }: Desk, ...[, key, { record = {}, checkIn }]: Args<'savePerson'>) {
      const next = withRecord(bundle, key, record)
      // Undefined leaves the check-in alone, whereas false takes it back.
      if (checkIn === undefined) return { bundle: next }
      const own = entriesOf(bundle, key)
      // The person's own ids are taken out first, so checking in twice adds none double: with 1, 2
      // checked in and 2, 3 as own, the result is 1, 2, 3, or 1 when taken back.
      const others = bundle.ianseo.checkedIn.filter((id) => !own.includes(id))
      return { bundle: { ...next, ianseo: { ...next.ianseo, checkedIn: checkIn ? [...others, ...own] : others } } }
    },

    saveNote: ({ bundle }: Desk, ...[, key, { note = '' }]: Args<'saveNote'>) => ({
      bundle: withRecord(bundle, key, { note }),
    }),

    saveConfig: ({ bundle }: Desk, ...[, { config = {} }]: Args<'saveConfig'>) => ({
      bundle: { ...bundle, config: joinFields({ ...bundle.config }, { ...config }) as DeskConfig },
    }),

    setExempt({ bundle }: Desk, ...[, { person, exempt }]: Args<'setExempt'>) {
      const own = entriesOf(bundle, person)
      const entries = bundle.entries.map((entry) =>
        own.includes(entry.id) ? { ...entry, pays: exempt ? 0 : 1 } : entry,
      )
      return { bundle: { ...bundle, entries } }
    },

    savePayment({ bundle }: Desk, ...[, id, { payment: given }]: Args<'savePayment'>) {
      // A payment with a known id is one handed in again; otherwise it is new and is completed
      // from the ledger.
      const stored = bundle.payments.find((payment) => payment.id === id)
      // Without a network, an hour of them is laid over each reading.
      const ledger = () => buildGreffeLedger(deskOfPayer(bundle, given))
      const payment = stored ? handedInAgain(stored, given) : completePayment(id, given, ledger())
      // Compares identity: if handedInAgain returns the stored object itself, nothing has changed
      // and no other payment needs adjusting.
      const changed = stored && payment !== stored ? paidFromCredit(deskOfPayer(bundle, stored), payment) : []
      return { bundle: { ...bundle, payments: [payment, ...changed].reduce(withPayment, bundle.payments) } }
    },
  },

  participants: {
    setStatus({ bundle }: Desk, ...[, { enIds, status }]: Parameters<Api['participants']['setStatus']>) {
      const entries = bundle.entries.map((entry) =>
        enIds.includes(entry.id) ? { ...entry, ianseoStatus: status } : entry,
      )
      return { bundle: { ...bundle, entries } }
    },
  },
}
