/*
 * Draws the preview of an import: one table per list that the file fills, with fields in which the
 * user can correct the texts in place. A single description of the tables names their titles and
 * columns, and the rows, the headings and the list of blocking errors draw on it. Rows are sorted
 * by urgency and built in groups as they come near the view. A field leads back to its row by the
 * list name on the frame and the number on the row, which is why `drawPreview` and `itemAt` must
 * agree on both.
 */
import { DIRECTIVE_LISTS, type DirectiveList, FLAG_FIELDS } from '../../core/engine/registration-import/import-fields'
import type { ImportMessage } from '../../core/engine/registration-import/import-messages'
import { SIMPLE_FACTS } from '../../core/engine/registration-import/simple-facts'
import { isMan } from '../../core/engine/registrations/sexes'
import type { I18n, Translator } from '../../core/i18n/i18n'
import { find } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { flagLabels } from './flags'
import { computeOverallImportCounts, type ImportPreview, type PreviewItem } from './import.vm'

interface Column {
  /** The text of the row that it shows. */
  name: string
  label: string
  /** Stands above a column that is too narrow for its label. */
  short?: string
  /** In `em`. */
  width: number
  placeholder?: string
  /**
   * Draws a field other than the plain text box. The attributes must go on the field itself: they
   * carry its `name`, without which the dialog does not notice a change and the text has no key.
   */
  control?: (value: string, attributes: Html) => Html
}

interface PreviewTable {
  title: string
  lead?: string
  columns: Column[]
}

/** By their English initials, which are the same in every language. */
const FLAG_CODES = { indQual: 'IQ', teamQual: 'TQ', indFinEvent: 'IF', teamFinEvent: 'TF', mixedTeamFinEvent: 'MF' }

/**
 * Fixes the options first and gives back a function in the shape of `Column.control`. Where the
 * text of the row matches no option, none is marked and the browser shows the first one, though
 * the row still holds the other text.
 */
const choice = (options: readonly (readonly [value: string, label: string])[]) => (chosen: string, attributes: Html) =>
  html`
    <select class="mw-input" ${attributes}>
      ${options.map(([value, label]) => html`<option value="${value}" ${value === chosen && html`selected`}>${label}</option>`)}
    </select>`

type List = 'rows' | DirectiveList

/** What a file can hold. */
function tablesOf(i18n: Translator): Record<List, PreviewTable> {
  // Built anew at each call, as the labels are in the language of the translator. The `name` of a
  // column is the key of its text in the item's `raw`, so the two must match; a name that is not
  // found there shows an empty field.
  const { t } = i18n
  const licence = { name: 'licenseNumber', label: t('registrations.import.col.license', 'Licence'), width: 9 }
  const session = { name: 'sessionOrder', label: t('registrations.import.col.session', 'Session'), width: 5.5 }
  const division = { name: 'divisionCode', label: t('registrations.import.col.division', 'Division'), width: 6 }
  const archerClass = { name: 'classCode', label: t('registrations.import.col.class', 'Class'), width: 7 }
  const flags = flagLabels(i18n)
  return {
    rows: {
      title: t('registrations.import.blocking.rows', 'Archers'),
      columns: [
        licence,
        session,
        division,
        archerClass,
        {
          name: 'targetLabel',
          label: t('registrations.import.col.target', 'Target'),
          width: 6.5,
          placeholder: '12A',
        },
        ...FLAG_FIELDS.map((name) => ({
          name,
          label: flags[name],
          short: FLAG_CODES[name],
          width: 2.5,
          // Just `0` leaves the box empty: `1`, and a flag that the row has no text for, are shown
          // ticked.
          control: (value: string, attributes: Html) =>
            html`<label class="mw-check"><input type="checkbox" ${value !== '0' && html`checked`} ${attributes}></label>`,
        })),
        { name: 'familyName', label: t('registrations.import.col.familyName', 'Family name'), width: 10 },
        { name: 'givenName', label: t('registrations.import.col.givenName', 'Given name'), width: 9 },
        {
          name: 'sex',
          label: t('registrations.import.col.sex', 'Sex'),
          width: 5,
          // A file may spell the sex in its own way, so whatever `isMan` accepts is shown as `M`,
          // other text as `F`, and no text as the unset option. This concerns the display; the row
          // keeps its own spelling until the user chooses.
          control: (value, attributes) =>
            choice([
              ['', t('registrations.import.sex.unset', '—')],
              ['M', t('registrations.import.sex.male', 'M')],
              ['F', t('registrations.import.sex.female', 'F')],
            ])(value && (isMan(value) ? 'M' : 'F'), attributes),
        },
        { name: 'clubCode', label: t('registrations.import.col.clubCode', 'Club'), width: 7 },
        {
          name: 'birthDate',
          label: t('registrations.import.col.birthDate', 'Birth date'),
          width: 8,
          placeholder: t('registrations.import.datePlaceholder', 'YYYY-MM-DD'),
        },
        { name: 'subClassCode', label: t('registrations.import.col.subClass', 'Subclass'), width: 5 },
      ],
    },
    sessionDirectives: {
      title: t('registrations.import.sessionDirectives.title', 'Sessions to create/update'),
      columns: [
        session,
        { name: 'name', label: t('registrations.import.sessionDirectives.name', 'Name'), width: 16 },
        { name: 'targetsCount', label: t('registrations.import.sessionDirectives.targets', 'Targets'), width: 5 },
      ],
    },
    teamDirectives: {
      title: t('registrations.import.teamDirectives.title', 'Team assignments (##TEAM2##/##TEAM3##)'),
      columns: [
        {
          name: 'slot',
          label: t('registrations.import.teamDirectives.slot', 'Slot'),
          width: 7,
          control: choice([
            ['2', 'TEAM2'],
            ['3', 'TEAM3'],
          ]),
        },
        licence,
        {
          name: 'teamCode',
          label: t('registrations.import.teamDirectives.teamCode', 'Team code'),
          width: 8,
          placeholder: 'FRA',
        },
        { name: 'teamName', label: t('registrations.import.teamDirectives.teamName', 'Team name'), width: 16 },
      ],
    },
    targetDirectives: {
      title: t('registrations.import.targetDirectives.title', 'Target face assignments (##TARGET##)'),
      lead: t(
        'registrations.import.targetDirectives.lead',
        'Without a session, the face is applied to every session this archer is registered in under the same division and class (never a session where they compete under a different one).',
      ),
      columns: [
        licence,
        division,
        archerClass,
        { name: 'index', label: t('registrations.import.targetDirectives.index', 'Face index'), width: 6 },
        { ...session, label: t('registrations.import.targetDirectives.session', 'Session (optional)'), width: 8 },
      ],
    },
    addressDirectives: {
      title: t('registrations.import.addressDirectives.title', 'Addresses (##ADDRESS##)'),
      columns: [
        licence,
        { name: 'address', label: t('registrations.import.addressDirectives.address', 'Address'), width: 16 },
        { name: 'zip', label: t('registrations.import.addressDirectives.zip', 'ZIP'), width: 6 },
        { name: 'city', label: t('registrations.import.addressDirectives.city', 'City'), width: 10 },
        { name: 'province', label: t('registrations.import.addressDirectives.province', 'Province'), width: 8 },
        {
          name: 'country',
          label: t('registrations.import.addressDirectives.country', 'Country'),
          width: 6,
          placeholder: 'FRA',
        },
      ],
    },
    simpleDirectives: {
      title: t('registrations.import.simpleDirectives.title', 'Other single-fact lines'),
      columns: [
        licence,
        { name: 'value', label: t('registrations.import.simpleDirectives.value', 'Value'), width: 16 },
      ],
    },
  }
}

const LISTS = ['rows', ...DIRECTIVE_LISTS] as const

/** The tables with an error, and how many rows are concerned. */
export function computeBlockingImportBlocks(preview: ImportPreview, i18n: Translator) {
  const tables = tablesOf(i18n)
  // The archers' counts are in `summary`, those of another list under its name: `teamDirectives`
  // has `teamDirectivesSummary`.
  const errorsIn = (list: List) => (list === 'rows' ? preview.summary : preview[`${list}Summary`]).errors
  // Lists without errors fall out, so an empty result means that nothing blocks the import.
  return LISTS.map((list) => ({ list, title: tables[list].title, errors: errorsIn(list) })).filter(
    ({ errors }) => errors,
  )
}

/** What a row is about: the person who will be registered, or the fact. */
function nameOf(item: PreviewItem, i18n: I18n) {
  // The kinds of item are told apart by the properties they have. One without `kind` or
  // `resolution` has nothing to name, and its place stays empty.
  if ('kind' in item) return SIMPLE_FACTS[item.kind].label(i18n)
  if (!('resolution' in item)) return ''
  const { lookupLastName, lookupFirstName, usingFileIdentity } = item.resolution
  const name = `${lookupLastName} ${lookupFirstName}`.trim()
  return usingFileIdentity
    ? html`${name} <small class="mw-muted">${i18n.t('registrations.import.resolvedFromFile', 'from file')}</small>`
    : name
}

/**
 * An error outweighs warnings: a row with both is `error`. The three words are also keys of
 * `TONES` and of the labels, the order in `STATES` and the ending of the row's class, so they
 * change together.
 */
const stateOf = ({ status, hasWarnings }: PreviewItem) =>
  status === 'error' ? 'error' : hasWarnings ? 'warning' : 'ready'
const STATES = ['error', 'warning', 'ready']
/** Whoever is in no licence base has a warning already: in a long list, those with more of them come before. */
const warningsOf = ({ messages }: PreviewItem) => messages.filter(({ level }) => level === 'warning').length
/**
 * State counts first; `||` reaches the warnings where the states are equal. Of two `warning` rows
 * with 1 and 3 warnings, 3 − 1 = 2 puts the second before the first. Rows that tie in both keep
 * the order of the list, since `toSorted` is stable.
 */
const compareUrgency = (a: PreviewItem, b: PreviewItem) =>
  STATES.indexOf(stateOf(a)) - STATES.indexOf(stateOf(b)) || warningsOf(b) - warningsOf(a)
const LEVELS = ['error', 'warning', 'info']
const TONES = { error: 'danger', warning: 'warning', ready: 'success' }

function renderRow(item: PreviewItem, columns: readonly Column[], i18n: I18n): Html {
  const { t } = i18n
  const labels = {
    error: t('registrations.import.status.error', 'Error'),
    warning: t('registrations.import.status.warning', 'Warning'),
    ready: t('registrations.import.status.ready', 'Ready'),
  }
  const state = stateOf(item)
  // The item's own number rather than its place in the sorted table; `itemAt` reads it back from
  // `data-index`.
  const number = 'rowIndex' in item ? item.rowIndex : item.directiveIndex
  const textOf = ({ code, message, params }: ImportMessage) =>
    t(`registrations.import.msg.${code}`, params ?? {}, message)
  // Errors stand before warnings and these before plain information, whatever order the messages
  // came in.
  const urgent = item.messages.toSorted((a, b) => LEVELS.indexOf(a.level) - LEVELS.indexOf(b.level))
  // Keyed by the translated text, so that a message that occurs twice in a row is shown once.
  const levels = new Map(urgent.map((message) => [textOf(message), message.level]))
  const raw = item.raw as Record<string, string>
  return html`
    <tr class="is-${state}" data-index="${number}">
      <th scope="row">
        <span class="mw-num mw-muted">${number}</span>
        <span class="mw-pill mw-pill--${TONES[state]}">${labels[state]}</span>
        <span>${nameOf(item, i18n)}</span>
      </th>
      <td class="registrations-import__messages">${[...levels].map(([text, level]) => html`<p class="is-${level}">${text}</p>`)}</td>
      ${columns.map(({ name, label, placeholder, control }) => {
        const attributes = html`name="${name}" aria-label="${label}" autocomplete="off"`
        const value = raw[name] ?? ''
        return html`
          <td data-label="${label}">${control ? control(value, attributes) : html`<input class="mw-input" value="${value}" placeholder="${placeholder}" spellcheck="false" ${attributes}>`}</td>`
      })}
    </tr>`
}

/** A thousand archers have sixteen thousand fields: so many rows are built at once, when they come near. */
const GROUP = 25

/**
 * Gives each group a `tbody` with a single placeholder row and swaps in the real rows when it
 * nears the view. Until then the group's fields are not in the page, so code that looks for them
 * there finds none.
 */
function fillTable(frame: HTMLElement, items: readonly PreviewItem[], columns: readonly Column[], i18n: I18n) {
  const table = frame.querySelector('table')!
  const groups = new Map<Element, readonly PreviewItem[]>()
  const observer = new IntersectionObserver(
    (seen) => {
      // The observer reports once on every new target, near or not, hence the test.
      for (const { isIntersecting, target } of seen) {
        if (!isIntersecting) continue
        // A group is built once: building it again would overwrite what the user has typed in its
        // fields.
        observer.unobserve(target)
        target.innerHTML = html`${groups.get(target)!.map((item) => renderRow(item, columns, i18n))}`.toString()
      }
    },
    // On a phone the whole dialog scrolls, elsewhere the table does.
    { scrollMargin: '800px' },
  )
  // The last group takes what is left: 60 rows make groups of 25, 25 and 10.
  for (let start = 0; start < items.length; start += GROUP) {
    const group = items.slice(start, start + GROUP)
    const body = table.createTBody()
    // The 2 stands for the status and message columns: a list with 2 columns of its own needs a
    // cell across 4. `--rows` carries the number of rows that the placeholder stands for.
    body.innerHTML =
      html`<tr aria-hidden="true"><td colspan="${columns.length + 2}" style="--rows: ${group.length}"></td></tr>`.toString()
    groups.set(body, group)
    observer.observe(body)
  }
}

/** Shows what a file holds, what is wrong with it first, in fields to correct it. */
export function drawPreview(place: HTMLElement, preview: ImportPreview, i18n: I18n) {
  const { t } = i18n
  const { lines, ...counts } = computeOverallImportCounts(preview)
  const tables = tablesOf(i18n)
  const filled = LISTS.filter((list) => preview[list].length)
  // A fault must not stay hidden in a closed fold, so one faulty line opens it.
  const hasFaultyLines = DIRECTIVE_LISTS.some((list) => preview[`${list}Summary`].errors)

  // Makes the head of a table and no rows. The id and the `tabindex` let the error buttons of the
  // dialog jump here; `data-role` is how the frame is found again, by the loop that fills the
  // tables and by `itemAt`.
  function renderTable(list: List) {
    const { title, lead, columns } = tables[list]
    return html`
      <section class="mw-stack" id="registrations-import-${list}" tabindex="-1">
        ${list !== 'rows' && html`<h3>${title}</h3>`}
        ${lead && html`<p class="mw-muted">${lead}</p>`}
        <div class="mw-frame registrations-import__frame" data-role="${list}">
          <table class="mw-table" aria-label="${title}">
            <thead><tr>
              <th scope="col" style="min-width: 16em">${t('registrations.import.col.status', 'Status')}</th>
              <th scope="col" style="min-width: 26em">${t('registrations.import.col.messages', 'Messages')}</th>
              ${columns.map(({ label, short, width }) => html`<th scope="col" style="min-width: ${width}em" ${short && html`title="${label}" aria-label="${label}"`}>${short ?? label}</th>`)}
            </tr></thead>
          </table>
        </div>
      </section>`
  }

  place.innerHTML = html`
    <p role="status">
      ${t('registrations.import.summary', counts, '{ready} ready • {warnings} {warnings|warning|warnings} • {errors} {errors|error|errors}')}
      ${lines > 0 && html`<span class="mw-muted">${t('registrations.import.directivesCount', { total: lines }, '({total} configuration line(s))')}</span>`}
    </p>
    ${filled.filter((list) => list === 'rows').map(renderTable)}
    ${
      lines > 0 &&
      foldOut(
        {
          id: 'registrations-import-lines',
          title: t(
            'registrations.import.directivesSection.summary',
            { total: lines },
            '{total} configuration line(s) (##...##)',
          ),
          isOpen: hasFaultyLines,
        },
        html`${filled.filter((list) => list !== 'rows').map(renderTable)}`,
      )
    }`.toString()

  for (const list of filled) {
    const items: readonly PreviewItem[] = preview[list]
    const urgent = items.toSorted(compareUrgency)
    fillTable(find(place, list), urgent, tables[list].columns, i18n)
  }
}

/** The row or line that a field of the preview belongs to. */
export function itemAt(preview: ImportPreview, field: HTMLElement): PreviewItem | undefined {
  // The frame says which list to search, as numbers are matched within one list.
  const list = field.closest<HTMLElement>('.registrations-import__frame')!.dataset.role as List
  const index = Number(field.closest('tr')!.dataset.index)
  const items: readonly PreviewItem[] = preview[list]
  // Searched by number because the rows on show are sorted by urgency: the first row of the table
  // can be number 17 in the list.
  return items.find((item) => ('rowIndex' in item ? item.rowIndex : item.directiveIndex) === index)
}
