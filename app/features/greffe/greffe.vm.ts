import { sum } from '../../core/collections'
import { shapeBundle, withDocuments } from '../../core/engine/greffe/bundle'
import { greffeOperations } from '../../core/engine/greffe/greffe.operations'
import {
  allocationsOf,
  buildGreffeLedger,
  type GreffeLedger,
  type LedgerClub,
  type LedgerPerson,
  payingClub,
  strayPayments,
} from '../../core/engine/greffe/ledger'
import { formatCents, newRecordId, parseAmount, writeAmount } from '../../core/engine/greffe/money'
import type { DeskConfig, NewPayment, Payment, PaymentMethod } from '../../core/engine/greffe/records'
import { participantOperations } from '../../core/engine/registrations/participants.operations'
import { isCoded } from '../../core/errors'
import { languageOf } from '../../core/i18n/days'
import { failureText } from '../../core/i18n/failures'
import { normalizeSearchText, searchFor } from '../../core/search'
import { keptDrafts } from '../../core/storage/kept-drafts'
import { followCompetition } from '../../core/ui/competition-screen'
import { keptByCompetition } from '../../core/ui/kept'
import { askTakenBack } from '../../core/ui/scores/taken-back'
import type { ServiceLocator } from '../../core/ui/services'
import { createHolders } from './holders'
import { syncPayments } from './online-sync'
import { personName } from './texts'
import { type Desk, unsaved } from './unsaved'

/** Everything is read again after each save, and so often besides. */
const REFRESH_MS = 30_000

/** Nobody pays as many times what he owes: a barcode reader has typed a number into the amount. */
const MOST_TIMES_DUE = 20

export type Filter = 'all' | 'todo' | 'due' | 'done'

export interface Selected {
  kind: 'person' | 'club'
  key: string
}

/** A payment that is being typed: its id is that of the form, so that it is booked once. */
export interface Draft {
  id: string
  /** As typed; nothing while it follows the balance. */
  amount?: string
  method: PaymentMethod
  reference: string
  payerLabel: string
  /** Whether the club pays for its archers, by their keys, where somebody has said so. */
  members: Map<string, boolean>
  /** The amount cannot be read. */
  isUnreadable?: boolean
}

const keptView = keptByCompetition(() => ({
  mode: 'people' as 'people' | 'clubs',
  query: '',
  filter: 'all' as Filter,
  /** 0 for all. */
  session: 0,
  selected: undefined as Selected | undefined,
}))

const FILTERS: Record<Filter, (person: LedgerPerson) => boolean> = {
  all: () => true,
  todo: ({ checkedIn }) => !checkedIn,
  due: ({ settled }) => !settled,
  done: ({ checkedIn, settled, documentsOk }) => checkedIn && settled && documentsOk,
}

const owedBy = (people: readonly LedgerPerson[]) => sum(people.map(({ balanceCents }) => Math.max(0, balanceCents)))

export async function createGreffeViewModel(locator: ServiceLocator) {
  const greffe = locator.get('repositoryFactory').create('greffe')
  const competition = await followCompetition<Desk>(
    locator,
    async (tournamentId) => {
      const rows = await greffe.getBundle(tournamentId)
      return { tournament: rows.tournament, bundle: shapeBundle(rows) }
    },
    { unsaved, pauseMilliseconds: REFRESH_MS },
  )
  if (!competition) return null
  const { i18n, saveService, toastService, tournamentId, state, may } = competition
  const { t } = i18n
  const view = keptView(tournamentId)
  const participantsSync = locator.get('participantsSync')
  const drafts = new Map<string, Draft>()
  /** The payments that were taken here and may prove to be too much once all desks know of each other. */
  const taken = keptDrafts<true>('taken-payments', tournamentId, competition.user)
  let isSyncing = false

  /** What follows from all that was read, until it changes. */
  let reading: {
    of: Desk['bundle']
    bundle: Desk['bundle']
    ledger: GreffeLedger
    texts: Map<LedgerPerson, string>
    holders: ReturnType<typeof createHolders>
  }
  function read() {
    if (reading?.of === state.bundle) return reading
    const bundle = withDocuments(state.bundle)
    const ledger = buildGreffeLedger(bundle)
    const texts = ledger.people.map((person): [LedgerPerson, string] => [
      person,
      normalizeSearchText(`${person.name} ${person.code} ${person.club.name} ${person.club.code}`),
    ])
    const holders = createHolders(bundle, ledger)
    reading = { of: state.bundle, bundle, ledger, texts: new Map(texts), holders }
    return reading
  }
  const ledger = () => read().ledger

  const money = (cents: number) =>
    formatCents(cents, state.bundle.tournament?.currency ?? 'EUR', languageOf(i18n.getLocale()))
  const personOf = (key: string) => ledger().people.find((person) => person.key === key)
  const clubOf = (code: string) => ledger().clubs.find((club) => club.code === code)
  const payerOf = ({ kind, key }: Pick<Payment['payer'], 'kind' | 'key'>) =>
    kind === 'club' ? clubOf(key) : personOf(key)
  const keyOf = ({ kind, key }: Selected) => `${kind}:${key}`

  /** Without a network, the header says from when the screen is. */
  const refresh = () => competition.refresh().catch(() => {})

  /** The notices that belong to a save, unless it has to wait for the network. */
  async function follow(saving: Promise<unknown>, told?: string) {
    try {
      if (!(await saveService.isStored(saving))) return
      if (told) toastService.success(told)
      await refresh()
    } catch {
      // The page's list says what was refused, and why.
      await refresh()
    }
  }

  function draftOf(selected: Selected): Draft {
    const known = drafts.get(keyOf(selected))
    if (known) return known
    const method = selected.kind === 'club' ? 'cheque' : 'cash'
    const draft: Draft = { id: newRecordId(), method, reference: '', payerLabel: '', members: new Map() }
    drafts.set(keyOf(selected), draft)
    return draft
  }

  /** Those for whom the club pays. Nobody takes money for who has withdrawn by one press too many. */
  function paidByClub({ code: key, people }: LedgerClub): LedgerPerson[] {
    const { members } = draftOf({ kind: 'club', key })
    return people.filter((person) => members.get(person.key) ?? !person.withdrawn)
  }

  /** What pays for all of a club is for all, whoever is ticked: nobody is asked for it again. */
  const paidWith = (club: LedgerClub, amountCents: number) =>
    amountCents < owedBy(club.people) ? paidByClub(club) : club.people

  const savePayment = (
    id: string,
    payment: NewPayment,
    name: string,
    onStored?: (answer: { payment: Payment }) => void,
  ) =>
    saveService.save('greffe', 'savePayment', [tournamentId, id, { payment }], {
      label: `${name} · ${money(payment.amountCents)}`,
      onStored,
    })

  return {
    ...competition,
    view,
    ledger,
    /** With the documents that come along, where nobody has chosen others. */
    bundle: () => read().bundle,
    money,
    pdfExportService: locator.get('pdfExportService'),
    mayWelcome: may(greffeOperations.savePerson),
    mayCollect: may(greffeOperations.savePayment),
    maySetStatus: may(participantOperations.setStatus),
    /** Whether the online registration service knows the competition. */
    isLinked: await participantsSync.hasValidatedToken(tournamentId),
    isSyncing: () => isSyncing,

    visiblePeople() {
      const { ledger, texts, holders } = read()
      const isFound = searchFor(view.query)
      const holder = holders.of(view.query)
      return ledger.people.filter(
        (person) =>
          FILTERS[view.filter](person) &&
          (!view.session || person.departures.some(({ session }) => session === view.session)) &&
          (person === holder || isFound(texts.get(person)!)),
      )
    },

    visibleClubs() {
      const { ledger, texts } = read()
      const isFound = searchFor(view.query)
      return ledger.clubs.filter(
        ({ name, code, people }) =>
          isFound(normalizeSearchText(`${name} ${code}`)) || people.some((person) => isFound(texts.get(person)!)),
      )
    },

    select(selected?: Selected) {
      view.selected = selected
      if (selected) view.mode = selected.kind === 'club' ? 'clubs' : 'people'
    },

    holders: () => read().holders,

    selectedPerson: () => (view.selected?.kind === 'person' ? personOf(view.selected.key) : undefined),
    selectedClub: () => (view.selected?.kind === 'club' ? clubOf(view.selected.key) : undefined),

    checkIn(person: LedgerPerson, checkIn: boolean) {
      const record = { checkedInAt: checkIn ? new Date().toISOString() : '' }
      const saving = saveService.save(
        'greffe',
        'savePerson',
        [tournamentId, person.key, { record, checkIn, was: {} }],
        { label: personName(person) },
      )
      return follow(
        saving,
        checkIn
          ? t('greffe.feedback.checkedIn', 'Welcomed.')
          : t('greffe.feedback.checkInCancelled', 'Check-in cancelled.'),
      )
    },

    setDocument(person: LedgerPerson, id: string, isTicked: boolean, label: string) {
      // What is not stored yet is told apart from what was taken back.
      const before = (person.documents[id] ?? null) as boolean
      const change = { record: { documents: { [id]: isTicked } }, was: { record: { documents: { [id]: before } } } }
      const saving = saveService.save('greffe', 'savePerson', [tournamentId, person.key, change], {
        label: `${personName(person)} · ${label}`,
      })
      return follow(saving)
    },

    setNote(person: LedgerPerson, note: string, before: string) {
      const change = { note: note.trim(), was: { note: before } }
      const saving = saveService.save('greffe', 'saveNote', [tournamentId, person.key, change], {
        label: `${personName(person)} · ${t('greffe.note', 'Note')}`,
      })
      return follow(saving)
    },

    setExempt(person: LedgerPerson, exempt: boolean) {
      const before = person.departures.map((departure) => [departure.entryId, departure.exempt])
      const change = { person: person.key, exempt, was: { exempt: Object.fromEntries(before) } }
      const saving = saveService.save('greffe', 'setExempt', [tournamentId, change], { label: personName(person) })
      return follow(saving)
    },

    setIanseoStatus(person: LedgerPerson, status: number, shownIn: Element) {
      const change = { enIds: person.entryIds, status }
      const options = { label: personName(person), shownIn }
      const saving = askTakenBack({ i18n, toastService, shownIn }, (takenBack) =>
        saveService.save('participants', 'setStatus', [tournamentId, { ...change, takenBack }], options),
      )
      saving.catch((error) => isCoded(error, 'DROPPED') || toastService.error(failureText(error, i18n)))
      return follow(saving, t('greffe.ianseoStatusSaved', 'Status saved.'))
    },

    draftOf,
    paidByClub,

    /** What is left to pay for those for whom the club pays. */
    owedByClub: (club: LedgerClub) => Math.min(club.balanceCents, owedBy(paidByClub(club))),

    /** What the typed amount leaves for none of them. */
    leftByClub(club: LedgerClub) {
      const amountCents = parseAmount(draftOf({ kind: 'club', key: club.code }).amount ?? '') ?? 0
      return amountCents - owedBy(paidWith(club, amountCents))
    },

    /** What stands in the amount's field: the balance, until somebody types. */
    amountIn: ({ amount }: Draft, balanceCents: number) => amount ?? writeAmount(balanceCents),

    /** Takes the money of the form. Answers whether it could be read. */
    collect(selected: Selected, typed: string): boolean {
      const draft = draftOf(selected)
      const payer = payerOf(selected)!
      const amountCents = parseAmount(typed)
      draft.isUnreadable = !amountCents || amountCents > MOST_TIMES_DUE * payer.dueCents
      if (!amountCents || draft.isUnreadable) return false
      const name = 'people' in payer ? payer.name : personName(payer)
      const { id, method, reference, payerLabel } = draft
      const chosen = 'people' in payer ? paidWith(payer, amountCents).map((person) => person.key) : []
      const people = 'people' in payer && chosen.length < payer.people.length ? chosen : undefined
      drafts.delete(keyOf(selected))
      const label = payerLabel.trim() || payer.name || name
      const at = new Date().toISOString()
      const payment = { at, amountCents, method, reference, payer: { ...selected, label }, people }
      taken.set(id, true)
      const saving = savePayment(id, payment, name, ({ payment }) => {
        if (payment.tooMuch) refresh()
        // What a linked computer has stored may still come second on the web.
        else if (!locator.get('syncCoordinator')?.status().linked) taken.set(id, undefined)
      })
      follow(saving, t('greffe.feedback.paid', 'Payment recorded.'))
      return true
    },

    /**
     * Money that was taken is recorded whoever was quicker: then somebody has to give it back. Of two desks, the one whose
     * payment comes second is told, be it hours later.
     */
    tellExcess() {
      for (const { id, tooMuch, payer: by } of state.bundle.payments) {
        if (!tooMuch || !taken.get(id)) continue
        taken.set(id, undefined)
        const payer = payerOf(by)
        if (!payer || payer.balanceCents >= 0) continue
        const name = 'people' in payer ? payer.name : personName(payer)
        const amount = money(-payer.balanceCents)
        toastService.warning(t('greffe.feedback.tooMuch', { name, amount }, '{name} has paid {amount} too much.'))
      }
    },

    cancelPayment(payment: Payment) {
      const cancelledAt = new Date().toISOString()
      const saving = savePayment(payment.id, { ...payment, cancelledAt }, payment.payer.label)
      return follow(saving, t('greffe.feedback.paymentCancelled', 'Payment cancelled.'))
    },

    /** The payments for somebody or by a club, cancelled ones included. */
    paymentsOf({ kind, key }: Selected): Payment[] {
      const isOwn = (payment: Payment) =>
        kind === 'club' ? payingClub(payment) === key : allocationsOf(payment).some(({ person }) => person === key)
      return state.bundle.payments.filter(isOwn)
    },

    invoicesOf: ({ kind, key }: Selected) =>
      state.bundle.invoices.filter(({ payer }) => payer.kind === kind && payer.key === key),

    strayPayments: () => strayPayments(ledger(), state.bundle.payments),

    /** Numbers an invoice, once all that was typed before is stored. */
    async issueInvoice(id: string, { kind, key }: Selected, payer: { name: string; address: string }) {
      await saveService.whenIdle()
      const waiting = saveService.list().filter(({ domain }) => domain === 'greffe')
      if (waiting.length) {
        throw new Error(t('greffe.invoice.unsaved', 'Something at the desk is not saved yet: see the page’s header.'))
      }
      const invoice = await greffe.issueInvoice(tournamentId, { invoice: { id, payer: { kind, key, ...payer } } })
      const { number } = invoice
      toastService.success(t('greffe.feedback.invoiceIssued', { number }, 'Invoice {number} issued.'))
      refresh()
      return invoice
    },

    async saveConfig(config: DeskConfig, was: DeskConfig) {
      const saving = saveService.save('greffe', 'saveConfig', [tournamentId, { config, was: { config: was } }], {
        label: t('greffe.settings.title', 'Desk settings'),
        shownIn: document.querySelector('.mw-form-dialog') ?? undefined,
      })
      if (!(await saveService.isStored(saving))) return
      toastService.success(t('greffe.feedback.settingsSaved', 'Desk settings saved.'))
      await refresh()
    },

    async syncWithInscriptions() {
      const inscriptionsSync = locator.get('inscriptionsSync')
      isSyncing = true
      competition.draw()
      try {
        await saveService.whenIdle()
        const { hasUnreadablePrices, ...counts } = await syncPayments({ greffe, inscriptionsSync }, tournamentId)
        toastService.success(
          t(
            'greffe.import.done',
            counts,
            '{imported} payment(s) imported, {skipped} already known, {unmatched} not found in this tournament, {sent} sent to Marwen Inscriptions.',
          ),
        )
        if (hasUnreadablePrices) {
          toastService.warning(
            t(
              'greffe.import.prices',
              'The prices of Marwen Inscriptions cannot be read: set the tariffs in “Settings”.',
            ),
          )
        }
      } catch (error) {
        toastService.error(error as Error)
      }
      isSyncing = false
      competition.draw()
      await refresh()
    },
  }
}
export type GreffeViewModel = NonNullable<Awaited<ReturnType<typeof createGreffeViewModel>>>
