/*
 * Shows a working registration form with tabs for a file list and for dialogs, all without a
 * server. One state object holds the form, the chosen tab, the progress and the problems found;
 * handlers change it and then call `draw`, which renders everything anew. The page's form and the
 * two entry dialogs share their fields, their option sources and one `save`, so the switch that
 * makes saving fail acts on all three. Rendering gives only an empty container, so binding has to
 * follow.
 */
import { localDay } from '../../core/days'
import type { Translate } from '../../core/i18n/i18n'
import { find, on, redraw } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { bindComboboxes, type Option, type OptionSource, optionsOf } from '../../core/ui/form/combobox'
import { dropZone, type FileProblem, problemList } from '../../core/ui/form/drop-zone'
import {
  checkField,
  choicesField,
  comboboxField,
  dayField,
  numberField,
  selectField,
  textField,
  timeField,
} from '../../core/ui/form/fields'
import { bindForm, createForm, type Form, submitButton, submitProblem } from '../../core/ui/form/form'
import { html } from '../../core/ui/html'
import { openDrawer } from '../../core/ui/modal/drawer'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import { progress } from '../../core/ui/progress'
import { tabPanel, tabs } from '../../core/ui/tabs'
import { CLUBS } from './clubs'
import type { DesignViewModel } from './design.vm'

/** An archer as the registration desk types it. */
const NEW_ENTRY = {
  name: '',
  licence: '',
  born: '',
  club: null as Option | null,
  division: 'R',
  sessions: ['1'],
  categories: [] as string[],
  arrival: '09:00',
  drawWeight: null as number | null,
  besides: null as Option | null,
  isPresent: false,
  note: '',
}
/**
 * Taken from the starting values, which is why some of them carry a cast: without it `club` would
 * have the type null, and `categories` could hold no string.
 */
type Entry = typeof NEW_ENTRY

const divisions = (t: Translate): Option[] => [
  { value: 'R', label: t('design.form.recurve', 'Recurve') },
  { value: 'C', label: t('design.form.compound', 'Compound') },
  { value: 'B', label: t('design.form.barebow', 'Barebow') },
]

/**
 * The values are what `sessions` in an entry holds, so a new entry with `['1']` starts with the
 * morning chosen.
 */
const sessions = (t: Translate): Option[] => [
  { value: '1', label: t('design.sample.morning', 'Morning') },
  { value: '2', label: t('design.sample.afternoon', 'Afternoon') },
]

/**
 * Eight ages times two give 16 choices. "U11" and "W" become the value "U11W" with the label "U11
 * W".
 */
const CATEGORIES = ['U11', 'U13', 'U15', 'U18', 'U21', 'S1', 'S2', 'S3'].flatMap((age) =>
  ['W', 'M'].map((gender) => ({ value: age + gender, label: `${age} ${gender}` })),
)

/** In place of a service that finds archers among 100,000. */
const searchArchers: OptionSource = async (typed) => {
  // The wait comes before the length is looked at, so even a single letter is answered only after
  // 300 ms. Answers to quick typing therefore overlap, as they would with a real service.
  await new Promise((answer) => setTimeout(answer, 300))
  if (typed.length < 2) return []
  const names = ['Léa Marchand', 'Søren Jørgensen', 'Олена Коваль', 'Jonas van der Veen', 'Ελένη Παππά', 'Inès Roussel']
  // Each name is paired with its own run of nine clubs: name 0 takes clubs 0 to 8, name 1 takes 9
  // to 17. One label thus stands for several archers, and the value joins name and club to tell
  // them apart.
  const archers = names.flatMap((label, name) =>
    CLUBS.slice(name * 9, name * 9 + 9).map((club) => ({ value: `${label} ${club.value}`, label, note: club.label })),
  )
  return optionsOf(archers)(typed)
}

/**
 * The keys are the names of the two combobox fields. A further combobox needs its source here, for
 * the page and the dialogs alike.
 */
const SOURCES = { club: optionsOf(CLUBS), besides: searchArchers }

const entryFields = (form: Form<Entry>, t: Translate) => html`
  <div class="mw-fields">
    ${textField(form, 'name', t('design.form.name', 'Name'), { required: true })}
    ${textField(form, 'licence', t('design.form.licence', 'Licence'), {
      hint: t('design.form.licenceHint', 'Seven digits and a letter'),
      attributes: html`pattern="\\d{7}[A-Z]" title="${t('design.sample.error', 'A licence has seven digits and a letter.')}"`,
    })}
    ${comboboxField(form, 'club', t('design.sample.club', 'Club'), { required: true })}
    ${dayField(form, 'born', t('design.form.born', 'Date of birth'), { max: localDay() })}
    ${selectField(form, 'division', t('design.form.division', 'Bow'), { choices: divisions(t) })}
    ${
      // Only these bows have a limit.
      form.values.division === 'C' &&
      numberField(form, 'drawWeight', t('design.form.drawWeight', 'Draw weight'), {
        unit: 'lb',
        min: 10,
        max: 60,
        step: 0.5,
      })
    }
    ${choicesField(form, 'sessions', t('design.form.sessions', 'Shoots in'), { choices: sessions(t) })}
  </div>`

/**
 * Folded away under "More" on the page but shown in full in the dialogs, so these fields must make
 * sense in both.
 */
const moreFields = (form: Form<Entry>, t: Translate) => html`
  <div class="mw-fields">
    ${timeField(form, 'arrival', t('design.form.arrival', 'Arrives at'))}
    ${comboboxField(form, 'besides', t('design.form.besides', 'Shoots beside'))}
    ${choicesField(form, 'categories', t('design.form.categories', 'May also shoot as'), { choices: CATEGORIES, isList: true })}
    ${textField(form, 'note', t('design.form.note', 'Note'), { lines: 3, isWide: true })}
  </div>`

/**
 * The total that the progress bar counts towards. It has nothing to do with the length of the
 * chosen file.
 */
const LINES = 480

/**
 * Made once for each binding. The form object has to outlive every redraw, as it carries what was
 * typed.
 */
const createState = ({ i18n }: DesignViewModel) => ({
  entry: createForm({ id: 'entry', i18n, values: NEW_ENTRY }),
  isRefused: false,
  tab: 'file',
  lines: 0,
  problems: [] as FileProblem[],
})
type State = ReturnType<typeof createState>

/**
 * The switch is no field of the entry, so its `checked` comes from the state; otherwise the next
 * redraw would turn it off.
 */
const entryForm = ({ entry, isRefused }: State, t: Translate) => html`
  <form class="mw-card" data-form="entry" novalidate>
    <h2 class="mw-card__title">${t('design.form.title', 'A form')}</h2>
    ${entryFields(entry, t)}
    <div>
      ${foldOut(
        {
          id: 'entry-more',
          title: t('design.form.more', 'More'),
          note: t('design.form.moreNote', 'Arrival, neighbours, note'),
        },
        moreFields(entry, t),
      )}
    </div>
    <div class="mw-row">
      ${checkField(entry, 'isPresent', t('design.sample.present', 'Present'))}
      <label class="mw-check"><input type="checkbox" role="switch" data-role="refuse" ${isRefused && html`checked`}>${t('design.form.refuse', 'Let saving fail')}</label>
    </div>
    ${submitProblem(entry)}
    <div class="mw-row mw-row--end">${submitButton(entry, t('common.save', 'Save'))}</div>
  </form>`

/**
 * Zero lines means that nothing is being read, and hides the bar. The list of problems likewise
 * shows only when there are some.
 */
const fileTab = ({ lines, problems }: State, t: Translate) => html`
  ${dropZone({
    name: 'list',
    label: t('design.form.drop', 'Drop the list of archers here, or choose it'),
    hint: t('design.form.dropHint', 'Any text file will do: the sample finds fault with it.'),
    accept: '.csv,.txt',
  })}
  ${lines > 0 && progress({ label: t('design.form.reading', 'Reading the archers'), done: lines, total: LINES })}
  ${problems.length > 0 && problemList(t('design.form.problems', { count: problems.length }, '{count} lines need a correction'), problems)}`

/**
 * The first of each pair becomes the `data-role` by which `bind` finds the button, so the two have
 * to change together.
 */
const dialogsTab = (t: Translate) => html`
  <div class="mw-row">
    ${[
      ['dialog', t('design.form.dialog', 'Form dialog')],
      ['side', t('design.form.side', 'Form at the side')],
      ['drawer', t('design.form.drawer', 'Side drawer')],
      ['retry', t('design.form.retryToast', 'Toast with an action')],
    ].map(
      ([role, label]) =>
        html`<button class="mw-btn mw-btn--secondary" type="button" data-role="${role}">${label}</button>`,
    )}
  </div>
  ${progress({ label: t('design.form.waiting', 'Waiting for the printer') })}`

/**
 * Only the chosen tab's content is built. The count of 4 is written by hand and matches the
 * buttons in `dialogsTab`.
 */
const views = (state: State, t: Translate) => html`
  <section class="mw-card">
    ${tabs({
      id: 'views',
      label: t('design.form.views', 'More controls'),
      selected: state.tab,
      tabs: [
        { id: 'file', label: t('design.form.file', 'File') },
        { id: 'dialogs', label: t('design.sections.dialogs', 'Dialogs and toasts'), count: 4 },
      ],
    })}
    ${tabPanel('views', state.tab, state.tab === 'file' ? fileTab(state, t) : dialogsTab(t))}
  </section>`

export const render = (_vm: DesignViewModel) => html`<div class="mw-stack" data-role="forms"></div>`

export function bind(root: HTMLElement, vm: DesignViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n
  const state = createState(vm)
  // Finds the container afresh and renders both cards, whichever part of the state has changed.
  const draw = () => redraw(find(root, 'forms'), html`${entryForm(state, t)}${views(state, t)}`)
  draw()

  /** In place of a service. */
  async function save(entry: Entry) {
    await new Promise((answer) => setTimeout(answer, 800))
    // Read after the wait, so a switch turned during those 800 ms still decides how this save
    // ends. The error's message is what the form shows.
    if (state.isRefused)
      throw new Error(t('design.sample.locked', 'This phase is locked: it can be read, not changed.'))
    toastService.success(t('design.form.saved', 'Saved'), entry.name)
    return entry
  }

  // Serves the comboboxes on the page. The dialogs are handed the same sources when they open.
  bindComboboxes(root, i18n, SOURCES)
  bindForm(root, state.entry, {
    draw,
    save,
    // Covers the rule that the fields' own attributes don't state: an empty list of sessions gets
    // a message, and `undefined` means no fault.
    check: ({ sessions }) => ({
      sessions: sessions.length ? undefined : t('design.form.noSession', 'Choose at least one session.'),
    }),
  })
  on(root, 'change', '[data-role=refuse]', ({ checked }) => {
    state.isRefused = checked
    draw()
  })
  on<HTMLElement>(root, 'click', '[data-tab]', ({ dataset }) => {
    state.tab = dataset.tab!
    draw()
  })

  on(root, 'change', '[name=list]', async ({ files }) => {
    const text = await files![0]!.text()
    // Counts in the state itself, so each `draw` shows the step reached. It starts at 1 because 0
    // hides the bar, and goes 1, 13, 25 up to 469, which makes 40 frames.
    for (state.lines = 1; state.lines < LINES; state.lines += 12) {
      draw()
      // Gives the browser a frame to paint. Without it the loop would run through before any
      // progress could be seen.
      await new Promise(requestAnimationFrame)
    }
    // Takes the bar away in the same redraw that brings the problems.
    state.lines = 0
    state.problems = text.split('\n').map((line, index) => ({
      place: t('design.form.line', { line: index + 1 }, 'Line {line}'),
      text: t('design.form.unknownClub', { club: line.slice(0, 60) }, 'No club is called “{club}”.'),
    }))
    draw()
  })

  // Both kinds differ only in `isDrawer`. Each opening starts from the empty entry, not from what
  // stands in the page's form.
  const openEntry = (isDrawer: boolean) =>
    openFormDialog({
      i18n,
      title: t('design.sample.addArcher', 'Add an archer'),
      values: NEW_ENTRY,
      fields: (form) => html`${entryFields(form, t)}${moreFields(form, t)}`,
      sources: SOURCES,
      save,
      isDrawer,
    })
  on(root, 'click', '[data-role=dialog]', () => openEntry(false))
  on(root, 'click', '[data-role=side]', () => openEntry(true))

  on(root, 'click', '[data-role=drawer]', () => {
    // Lives as long as this opening: the next click on the button starts again with false.
    let isPresent = false
    const drawer = openDrawer({
      i18n,
      title: 'Léa Marchand',
      content: () => html`
        <p>${CLUBS[0]!.label}</p>
        <button class="mw-chip" type="button" data-role="present" aria-pressed="${String(isPresent)}">${t('design.sample.present', 'Present')}</button>`,
    })
    // Bound to the drawer's own element. `content` is a function, so `draw` calls it again and
    // picks up the changed value.
    on(drawer.element, 'click', '[data-role=present]', () => {
      isPresent = !isPresent
      drawer.draw()
    })
  })

  on(root, 'click', '[data-role=retry]', () =>
    toastService.error(t('design.form.notPrinted', 'The list was not printed.'), {
      action: {
        label: t('common.retry', 'Retry'),
        // Nothing is tried again: the action goes straight to the message of success.
        run: () => toastService.success(t('design.form.printed', 'The list is being printed.')),
      },
    }),
  )
}
