/*
 * Opens the dialog in which prices, documents to check and the texts on papers are edited, and
 * saves the settings that differ from those at opening. The stored config is flattened into named
 * field values, while Shown keeps which tariffs and documents are drawn and how many price fields
 * a tariff has. The buttons that add something change both, those that remove something change
 * Shown alone, and then the fields are drawn again. On saving, configIn builds a config from the
 * two, and changesOf picks the changed settings together with what was stored, so that a change
 * made meanwhile by somebody else can be reported.
 */
import plusIcon from 'lucide-static/icons/plus.svg?raw'
import binIcon from 'lucide-static/icons/trash-2.svg?raw'
import { prefixOf } from '../../core/engine/greffe/invoices'
import { parseAmount, writeAmount } from '../../core/engine/greffe/money'
import type { DeskConfig, DeskDocument, Tariff } from '../../core/engine/greffe/records'
import { phaseNamed } from '../../core/engine/locks/locks'
import { isCoded } from '../../core/errors'
import { areAlike } from '../../core/records'
import { on } from '../../core/ui/dom'
import { textField } from '../../core/ui/form/fields'
import type { Form } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import type { GreffeViewModel } from './greffe.vm'
import { keepScansOut } from './scanned-licence'
import { documentLabel, rankLabel } from './texts'

/** What French associations write that charge no value added tax. */
const EXEMPTION = 'TVA non applicable, art. 261-7-1° b du CGI'

/** The fields by their names, those of tariffs and documents with the id of each. */
type Values = Record<string, string>

/** What the fields stand for, in its order. */
interface Shown {
  /**
   * Here ranks is the number of price fields, not the prices: with 2, the fields price-ID-0 and
   * price-ID-1 are drawn and read.
   */
  tariffs: { id: string; ranks: number }[]
  documents: string[]
}

/** The tick of a box among texts. */
const isTicked = (values: Values, name: string) => (values[name] as unknown) === true
/**
 * A cast alone, nothing is converted: the boolean lies among the texts as it is, which is why
 * isTicked compares with true. A missing value counts as not ticked.
 */
const ticked = (value = false) => value as unknown as string

/**
 * Commas, semicolons and spaces all separate, so "u15*, u18*;s1" gives U15*, U18* and S1. An empty
 * field splits into one empty text, which the filter drops, so the result is an empty list.
 */
const patternsIn = (typed = '') =>
  typed
    .split(/[,;\s]+/)
    .map((pattern) => pattern.toUpperCase())
    .filter(Boolean)

/**
 * Names the fields of a tariff by its id, and prices also by their index from 0. pricesOf,
 * configIn and renderTariff build the same names, so a change here must be made there too.
 */
const tariffValues = ({ id, label = '', classes = [], divisions = [], ranks = [] }: Tariff): Values => ({
  [`label-${id}`]: label,
  [`classes-${id}`]: classes.join(', '),
  [`divisions-${id}`]: divisions.join(', '),
  ...Object.fromEntries(ranks.map((cents, index) => [`price-${id}-${index}`, writeAmount(cents)])),
})

/**
 * The label is taken as given; openSettings puts the displayed name in its place first, so that a
 * document without a label of its own does not show an empty field.
 */
const documentValues = ({ id, label, required }: DeskDocument): Values => ({
  [`document-${id}`]: label,
  [`required-${id}`]: ticked(required),
})

/** The prices of a tariff as typed; empty ones at its end are none. */
function pricesOf(values: Values, { id, ranks }: Shown['tariffs'][number]): string[] {
  // Reads as many fields as are drawn, so a value left in the form beyond that number is ignored.
  const typed = Array.from({ length: ranks }, (_, index) => values[`price-${id}-${index}`] ?? '')
  // Blanks in between stay, since the position of a price tells its départ: "12", "", "8", ""
  // becomes "12", "", "8". If all are blank, findLastIndex gives -1 and the slice is empty.
  return typed.slice(0, typed.findLastIndex((price) => price.trim()) + 1)
}

/** What the fields say, in the form in which it is stored. */
function configIn(values: Values, { tariffs, documents }: Shown, stored: DeskConfig) {
  const given = (name: string) => (values[name] ?? '').trim()
  // Tariffs without a price and documents without a name are left out, so emptying these fields
  // has the effect of removing them. The prices are asserted to be readable, which relies on
  // checkPrices having refused the others.
  return {
    tariffs: tariffs
      .map((shown): Tariff => {
        const { id } = shown
        const known = stored.tariffs?.find((tariff) => tariff.id === id)
        // The stored tariff comes first, so that what it holds beyond these fields survives the
        // save, and the typed values then replace the rest. A new tariff has no stored one, and
        // spreading undefined adds nothing.
        return {
          ...known,
          id,
          label: given(`label-${id}`),
          divisions: patternsIn(values[`divisions-${id}`]),
          classes: patternsIn(values[`classes-${id}`]),
          ranks: pricesOf(values, shown).map((price) => parseAmount(price)!),
        }
      })
      .filter(({ ranks }) => ranks!.length),
    documents: documents
      .map((id) => ({ id, label: given(`document-${id}`), required: isTicked(values, `required-${id}`) }))
      .filter(({ label }) => label),
    requireDocuments: isTicked(values, 'requireDocuments'),
    organizer: {
      name: given('organizerName'),
      address: given('organizerAddress'),
      legalId: given('legalId'),
      mention: given('mention'),
    },
    invoicePrefix: given('invoicePrefix'),
  }
}
/**
 * Derived from configIn, so that a setting added there is compared and saved by changesOf as well.
 */
type Config = ReturnType<typeof configIn>

/** What the user has changed alone, with what stood there. */
function changesOf(next: Config, opened: Config, stored: DeskConfig) {
  // Compares with the config at opening, not with the stored one: both sides have gone through
  // configIn, so a tidied pattern or a default filled in does not count as a change. A setting is
  // compared and sent as a whole: one new price sends the entire list of tariffs.
  const names = (Object.keys(next) as (keyof Config)[]).filter((name) => !areAlike(next[name], opened[name]))
  return {
    config: Object.fromEntries(names.map((name) => [name, next[name]])) as DeskConfig,
    was: Object.fromEntries(names.map((name) => [name, stored[name] ?? null])) as DeskConfig,
  }
}

/**
 * The time in base 36 keeps the ids of successive clicks apart. The id becomes part of field names
 * and data attributes.
 */
const newId = (kind: string) => kind + Date.now().toString(36)

/** Prices, documents and what stands on papers. */
export async function openSettings(vm: GreffeViewModel) {
  const { i18n } = vm
  const { t } = i18n
  // Replaced when a save is refused because of a change made meanwhile, so that the next attempt
  // starts from the newer config.
  let stored = vm.state.bundle.config
  // The documents come from vm.bundle(), all else from the stored config. If their list is
  // changed, the previous value sent along is still the one in stored, or null if there is none.
  const { documents = [] } = vm.bundle().config
  const { tariffs = [], organizer = {}, requireDocuments } = stored
  const shown: Shown = {
    tariffs: tariffs.map(({ id, ranks = [] }) => ({ id, ranks: ranks.length })),
    documents: documents.map(({ id }) => id),
  }
  // The exemption is filled in when no mention was ever stored; one that was deliberately emptied
  // stays empty, because ?? lets an empty text pass.
  const values: Values = Object.assign(
    {
      requireDocuments: ticked(requireDocuments),
      organizerName: organizer.name ?? '',
      organizerAddress: organizer.address ?? '',
      legalId: organizer.legalId ?? '',
      mention: organizer.mention ?? EXEMPTION,
      invoicePrefix: prefixOf(stored, vm.state.bundle.tournament?.code),
    },
    ...tariffs.map(tariffValues),
    ...documents.map((document) => documentValues({ ...document, label: documentLabel(document, t) })),
  )
  // Must be taken before the dialog opens, while values and shown still say what was stored.
  const opened = configIn(values, shown, stored)
  // A copy, because the buttons change shown in place; without it isChanged would compare the
  // object with itself.
  const openedAs = structuredClone(shown)
  // Set by fields below at drawing, before the render helpers and listeners read it.
  let form: Form<Values>

  // The role becomes the name of the attribute and the id its value: remove-tariff is read back as
  // dataset.removeTariff. The buttons of addButton carry data-role instead and are looked up in
  // actions.
  const removeButton = (role: string, id: string) =>
    html`<button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-${role}="${id}" aria-label="${t('greffe.settings.remove', 'Remove')}">${icon(binIcon)}</button>`
  const addButton = (role: string, label: string) =>
    html`<button class="mw-btn mw-btn--secondary" type="button" data-role="${role}">${icon(plusIcon)}${label}</button>`
  const check = (name: string, label: string) =>
    html`<label class="mw-check"><input type="checkbox" name="${name}" ${isTicked(form.values, name) && html`checked`}>${label}</label>`

  const renderTariff = ({ id, ranks }: Shown['tariffs'][number]): Html => {
    const name = t('greffe.settings.tariffName', 'Name (Adult, Youth…)')
    const any = html`placeholder="${t('greffe.settings.any', 'any')}"`
    return html`
      <fieldset class="mw-card greffe-tariff" data-key="${id}" aria-label="${form.values[`label-${id}`] || name}">
        <div class="greffe-named">${textField(form, `label-${id}`, name)}${removeButton('remove-tariff', id)}</div>
        <div class="mw-fields">
          ${textField(form, `classes-${id}`, t('greffe.settings.classes', 'Classes'), { attributes: any })}
          ${textField(form, `divisions-${id}`, t('greffe.settings.divisions', 'Divisions'), { attributes: any })}
        </div>
        <div class="greffe-prices">
          ${Array.from({ length: ranks }, (_, index) => textField(form, `price-${id}-${index}`, rankLabel(t, index + 1), { attributes: html`inputmode="decimal"` }))}
          <button class="mw-btn mw-btn--ghost" type="button" data-add-rank="${id}">${icon(plusIcon)}${t('greffe.settings.addRank', 'next départ')}</button>
        </div>
      </fieldset>`
  }

  // The preset is offered as long as there is no tariff. Its two tariffs have fixed ids, so adding
  // them a second time would give two tariffs the same field names.
  const renderFields = (): Html => html`
    <section class="mw-stack">
      <h3>${t('greffe.settings.tariffs', 'Tariffs')}</h3>
      <p class="mw-muted">${t(
        'greffe.settings.tariffsHint',
        'One price per départ, in time order and per licence: the 1st départ, the 2nd, … The last price is used for every further départ. A change of bow does not restart the count. Classes accept U15* for "every class starting with U15". The most specific tariff wins.',
      )}</p>
      ${
        shown.tariffs.length
          ? shown.tariffs.map(renderTariff)
          : html`<p>${t('greffe.settings.noTariff', 'No tariff yet: the prices set in Ianseo (Fees setup) are used, one per départ.')}</p>`
      }
      <div class="mw-row">
        ${addButton('add-tariff', t('greffe.settings.addTariff', 'Add a tariff'))}
        ${!shown.tariffs.length && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="preset">${t('greffe.settings.preset', 'Start from Adult + Youth')}</button>`}
      </div>
    </section>
    <section class="mw-stack">
      <h3>${t('greffe.settings.documents', 'Documents to check')}</h3>
      ${shown.documents.map(
        (id) => html`
          <div class="greffe-document" data-key="${id}">
            <input class="mw-input" name="document-${id}" value="${form.values[`document-${id}`]}" aria-label="${t('greffe.settings.documentName', 'Document')}">
            ${check(`required-${id}`, t('greffe.required', 'required'))}
            ${removeButton('remove-document', id)}
          </div>`,
      )}
      <div class="mw-row">${addButton('add-document', t('greffe.settings.addDocument', 'Add a document'))}</div>
      ${check('requireDocuments', t('greffe.settings.requireDocuments', 'Required documents must be checked before welcoming'))}
    </section>
    <section class="mw-stack">
      <h3>${t('greffe.settings.organizer', 'Receipts and invoices')}</h3>
      <div class="mw-fields">
        ${textField(form, 'organizerName', t('greffe.settings.organizerName', 'Organiser (club, association)'))}
        ${textField(form, 'legalId', t('greffe.settings.legalId', 'SIRET / RNA'))}
        ${textField(form, 'organizerAddress', t('greffe.settings.organizerAddress', 'Address'), { lines: 2, isWide: true })}
        ${textField(form, 'mention', t('greffe.settings.mention', 'Legal mention'), { isWide: true })}
        ${textField(form, 'invoicePrefix', t('greffe.settings.invoicePrefix', 'Invoice number prefix'), { attributes: html`maxlength="20"` })}
      </div>
    </section>`

  // Changes the drawn rows and the values together, as fields without values would be drawn empty.
  // The tariff must come with its ranks.
  function add(tariff: Tariff) {
    shown.tariffs.push({ id: tariff.id, ranks: tariff.ranks!.length })
    Object.assign(form.values, tariffValues(tariff))
  }

  // The keys are the data-role of the buttons. A new tariff starts with one price of 0, so that it
  // has a price field at all.
  const actions: Record<string, () => void> = {
    'add-tariff': () => add({ id: newId('t'), ranks: [0] }),
    preset() {
      // Prices are in cents: 12,00 for the first départ and 8,00 for the second, which also holds
      // for further ones.
      add({ id: 'adult', label: t('greffe.settings.presetAdult', 'Adult'), ranks: [1200, 800] })
      const classes = ['U11*', 'U13*', 'U15*', 'U18*']
      add({ id: 'youth', label: t('greffe.settings.presetYouth', 'Youth'), classes, ranks: [800, 500] })
    },
    'add-document': () => void shown.documents.push(newId('d')),
  }

  function checkPrices(values: Values) {
    const problem = t('greffe.pay.unreadable', 'Write an amount such as 12,50.')
    // The pair of field name and message sits in an outer list because flatMap removes one level.
    // An unreadable second price of the tariff adult gives the key price-adult-1; blanks at the
    // end are no problem, since pricesOf has cut them off.
    const unreadable = shown.tariffs.flatMap((tariff) =>
      pricesOf(values, tariff).flatMap((price, index) =>
        parseAmount(price) === undefined ? [[`price-${tariff.id}-${index}`, problem]] : [],
      ),
    )
    return Object.fromEntries(unreadable)
  }

  await openFormDialog<Values, void>({
    i18n,
    title: t('greffe.settings.title', 'Desk settings'),
    values,
    isWide: true,
    lock: { i18n, tournamentId: vm.tournamentId, phase: phaseNamed('accreditation') },
    fields(drawn) {
      form = drawn
      return renderFields()
    },
    // Removing a tariff or document leaves the field values as they are, so the comparison of
    // shown is what reveals it.
    isChanged: () => !areAlike(shown, openedAs),
    check: checkPrices,
    listen(dialog, draw) {
      keepScansOut(dialog, vm)
      on<HTMLElement>(dialog, 'click', '[data-role]', ({ dataset }) => {
        const act = actions[dataset.role!]
        act?.()
        // A data-role that is not in actions is ignored and causes no redraw.
        if (act) draw()
      })
      on<HTMLElement>(dialog, 'click', '[data-add-rank]', ({ dataset }) => {
        const tariff = shown.tariffs.find(({ id }) => id === dataset.addRank)!
        const last = form.values[`price-${tariff.id}-${tariff.ranks - 1}`]
        // Copies the last price as a start, or writes 0 if that field is empty. The name uses the
        // count before it grows: with 2 fields, price 1 is copied to price 2 and the count becomes
        // 3.
        form.values[`price-${tariff.id}-${tariff.ranks++}`] = last || writeAmount(0)
        draw()
      })
      on<HTMLElement>(dialog, 'click', '[data-remove-tariff]', ({ dataset }) => {
        // The values of the removed fields stay in the form, but configIn goes by shown and no
        // longer reads them.
        shown.tariffs = shown.tariffs.filter(({ id }) => id !== dataset.removeTariff)
        draw()
      })
      on<HTMLElement>(dialog, 'click', '[data-remove-document]', ({ dataset }) => {
        shown.documents = shown.documents.filter((id) => id !== dataset.removeDocument)
        draw()
      })
    },
    async save(typed) {
      const { config, was } = changesOf(configIn(typed, shown, stored), opened, stored)
      // Nothing to store, for instance when a tariff was added and removed again.
      if (!Object.keys(config).length) return
      try {
        await vm.saveConfig(config, was)
      } catch (error) {
        if (!isCoded(error, 'CHANGED_MEANWHILE')) throw error
        // Takes over what the other person stored, so that a second save names it as the previous
        // value and can replace it. What was opened stays the same, hence the user's changes still
        // count as changes.
        stored = { ...stored, ...(error.stored as { config: DeskConfig }).config }
        throw new Error(
          t('greffe.settings.changed', 'Somebody else has changed this meanwhile. Save again to replace it.'),
        )
      }
    },
  })
}
