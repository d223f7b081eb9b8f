/*
 * Opens the dialog that adds a page to a screen or changes an existing one. A page passes through
 * three shapes: valuesOf spreads it over flat form values, inputOf turns these into the input for
 * the store, and withContent adds the default name and the picture. When a page is changed, the
 * values it had on opening take the same way through inputOf, so old and new input can be compared
 * field by field.
 */
import { IMAGE_MIMES, MAX_IMAGE_BYTES, PAGE_TYPES } from '../../core/engine/display/page-types'
import type { PageEntry, ScreenView } from '../../core/engine/display/screens'
import type { PageInput } from '../../core/engine/display/tv.store'
import { bytesToBase64 } from '../../core/engine/images'
import type { Translate } from '../../core/i18n/i18n'
import { on } from '../../core/ui/dom'
import { dropZone } from '../../core/ui/form/drop-zone'
import { numberField, selectField, textField } from '../../core/ui/form/fields'
import type { Form } from '../../core/ui/form/form'
import { html } from '../../core/ui/html'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import type { DisplayViewModel } from './display.vm'
import { kindLabels, pageLabel } from './texts'

/**
 * One flat set of values serves all kinds, and inputOf later picks those that matter. The casts
 * admit null, which a cleared number field holds.
 */
const FIRST = {
  kind: 'QUAL',
  time: 15 as number | null,
  session: '0',
  events: '',
  rows: 0 as number | null,
  name: '',
  text: '',
}
type Values = typeof FIRST

/** What the fields show of a page that stands already. */
function valuesOf(page: PageEntry): Values {
  // A competition page keeps its type in the field "kind", next to text and image. Events become
  // one line, such as "CLS1H, COS1F", and the session a string, as the options of a select have
  // it.
  if (page.kind === 'page') {
    const { type: kind, time, session, events, rows } = page
    return { ...FIRST, kind, time, session: String(session), events: events.join(', '), rows }
  }
  // The text belongs to text pages alone. The picture of an image page is not among the values, so
  // the form cannot show or resend it.
  return { ...FIRST, kind: page.kind, time: page.time, name: page.name, text: page.kind === 'text' ? page.text : '' }
}

const isContent = (kind: string) => kind === 'text' || kind === 'image'
/**
 * The two lists are independent: MEDL has neither session nor events, LIST has a session but no
 * events, and QUAL has both.
 */
const HAS_SESSION = ['QUAL', 'LIST']
const HAS_NO_EVENTS = ['MEDL', 'LIST']

/** A kind that Ianseo alone shows keeps all but its time. */
const isOurs = (kind: string) => isContent(kind) || PAGE_TYPES.some((type) => type === kind)

/**
 * Sends what applies to the kind and resets the rest, so a session typed for QUAL becomes 0 after
 * a switch to a kind without sessions. A cleared time is left undefined.
 */
function inputOf({ kind, time, session, events, rows, name, text }: Values): PageInput {
  if (!isOurs(kind)) return { time: time ?? undefined }
  const shared = { kind: isContent(kind) ? kind : 'page', time: time ?? undefined }
  if (kind === 'text') return { ...shared, name, text }
  if (kind === 'image') return { ...shared, name }
  // Events may be parted by commas, semicolons, bars or spaces: "S1HCL, S1FCL" gives two. Dropping
  // empty parts makes an empty field an empty list, which stands for all events.
  return {
    ...shared,
    type: kind,
    session: HAS_SESSION.includes(kind) ? Number(session) : 0,
    events: HAS_NO_EVENTS.includes(kind) ? [] : events.split(/[|,;\s]+/).filter(Boolean),
    rows: rows ?? 0,
  }
}

const LENGTHS = { name: 50, text: 4000 }

/**
 * A kind shown by Ianseo alone is listed under its bare code, and just for a page that has it.
 * Without that entry the locked select could not show the page's kind.
 */
const kindChoices = (t: Translate, kind: string) => [
  ...(isOurs(kind) ? [] : [{ value: kind, label: kind }]),
  ...PAGE_TYPES.map((type) => ({ value: type, label: pageLabel(type, t) })),
  ...Object.entries(kindLabels(t)).map(([value, label]) => ({ value, label })),
]

/** Adds a page to a screen, or changes one, which keeps its kind. */
export function openPage(vm: DisplayViewModel, screen: ScreenView, page?: PageEntry) {
  const { i18n, state } = vm
  const { t } = i18n
  // Taken once on opening, and kept as the former values for the save. It is undefined when a page
  // is added.
  const stored = page && valuesOf(page)
  // The chosen file lives beside the form values, so the form does not notice it by itself;
  // isChanged and the listener below make up for that.
  let picture: File | undefined

  function contentFields(form: Form<Values>) {
    const { kind } = form.values
    return html`
      ${textField(form, 'name', t('tv.form.name', 'Name'), { isWide: true })}
      ${kind === 'text' && textField(form, 'text', t('tv.form.text', 'Text shown'), { lines: 4, required: true, isWide: true })}
      ${
        kind === 'image' &&
        html`<div class="mw-field--wide">${dropZone({
          name: 'picture',
          label: t('tv.form.image', 'Image (PNG, JPEG, WebP, GIF, 2 MB max)'),
          hint: picture?.name,
          accept: IMAGE_MIMES.join(),
        })}</div>`
      }`
  }

  // Sessions are chosen by their order number as a string, with "0" for all of them, matching what
  // valuesOf and inputOf convert.
  function competitionFields(form: Form<Values>) {
    const { kind } = form.values
    const isOfCategories = kind === 'QUAL'
    return html`
      ${
        HAS_SESSION.includes(kind) &&
        selectField(form, 'session', t('tv.form.session', 'Session'), {
          choices: [
            { value: '0', label: t('tv.form.allSessions', 'Every session') },
            ...state.sessions.map(({ order, name }) => ({
              value: String(order),
              label: name || t('tv.session', { n: order }, 'Session {n}'),
            })),
          ],
        })
      }
      ${
        !HAS_NO_EVENTS.includes(kind) &&
        textField(
          form,
          'events',
          isOfCategories
            ? t('tv.form.categories', 'Categories (empty = all)')
            : t('tv.form.events', 'Events (empty = all)'),
          { attributes: html`placeholder="${isOfCategories ? 'CLS1H, COS1F' : 'S1HCL, S1FCL'}"` },
        )
      }
      ${numberField(form, 'rows', t('tv.form.rows', 'Rows per screen (0 = to fit)'), { min: 0, max: 60 })}`
  }

  /** A text or picture with its name; says what is wrong with a chosen file before anything is sent. */
  async function withContent(input: PageInput): Promise<PageInput> {
    if (input.kind === 'text') return { ...input, name: input.name || kindLabels(t).text }
    if (input.kind !== 'image') return input
    // A new image page needs a file. An existing one may be saved without, and then neither type
    // nor data are sent.
    if (!picture && !page) throw new Error(t('tv.imageMissing', 'Choose an image.'))
    if (!picture) return input
    // The size is checked before the file is read into memory and encoded.
    if (picture.size > MAX_IMAGE_BYTES) throw new Error(t('tv.imageTooLarge', 'The image is larger than 2 MB.'))
    const base64 = bytesToBase64(new Uint8Array(await picture.arrayBuffer()))
    return { ...input, name: input.name || picture.name, mime: picture.type, base64 }
  }

  return openFormDialog({
    i18n,
    title: page ? t('tv.form.change', 'Page') : t('tv.form.add', 'Add the page'),
    values: stored ?? FIRST,
    lengths: LENGTHS,
    saveLabel: page ? t('tv.form.save', 'Save the page') : t('tv.form.add', 'Add the page'),
    // Choosing a picture counts as a change even when all fields are as they were.
    isChanged: () => picture !== undefined,
    fields: (form) => html`
      <div class="mw-fields">
        ${selectField(form, 'kind', t('tv.form.kind', 'Page'), { choices: kindChoices(t, form.values.kind), disabled: Boolean(page), isWide: true })}
        ${numberField(form, 'time', t('tv.form.time', 'Seconds on screen'), { min: 3, max: 600, unit: 's' })}
        ${isOurs(form.values.kind) && (isContent(form.values.kind) ? contentFields(form) : competitionFields(form))}
      </div>`,
    listen: (dialog, draw) =>
      on(dialog, 'change', '[name=picture]', ({ files }) => {
        // Clearing the choice leaves no first file, so the picture becomes undefined again. The
        // redraw shows the file name as the hint.
        picture = files?.[0]
        draw()
      }),
    async save(values) {
      // Errors about the picture are thrown here, before the view model is called, so nothing has
      // been stored by then.
      const input = await withContent(inputOf(values))
      if (!page || !stored) return vm.addPage(screen.id, input)
      // The kind of an existing page is fixed, so it is left out of the former values.
      const { kind: _kind, ...was } = inputOf(stored)
      return vm.updatePage(page, input, was)
    },
  })
}
