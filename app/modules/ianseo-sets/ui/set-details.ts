/*
 * Opens a drawer with the contents of one rule set and, where allowed, creates a competition from
 * it. The drawer opens at once with a waiting line, then the facts are read and it is drawn again
 * with them or with an error. A set that is known to fail shows its shortened error and is not
 * read. Creating goes through a form dialog; once that succeeds the drawer closes and the app
 * moves to the competition.
 */
import { getNextWeekendDates } from '../../../core/engine/rules/rule-definitions'
import { on } from '../../../core/ui/dom'
import { dayField, textField } from '../../../core/ui/form/fields'
import { type Html, html } from '../../../core/ui/html'
import { openDrawer } from '../../../core/ui/modal/drawer'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import type { IanseoSetsViewModel } from '../application/ianseo-sets.vm'
import type { RawSetFacts } from '../domain/rule-tables'
import type { CatalogSetEntry } from '../domain/set-catalog'

/**
 * An upper age from this value on counts as no upper limit.
 */
const OPEN_END = 100

/** The ages of a class; empty where it is for all. */
export function ageBand({ from, to }: { from: number; to: number }): string {
  if (to < OPEN_END) return `${from}–${to}`
  // Here the upper end is open. A class from 21 gives '21+', and one from 1 gives an empty text
  // because it excludes nobody.
  return from > 1 ? `${from}+` : ''
}

/** What Ianseo says in a page of its own when it fails. */
export function shortError(error: string): string {
  // Tags become spaces and not nothing, so that words on either side of one do not run together.
  // The spaces this leaves are then reduced to one.
  const text = error
    .replace(/<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  // Starts at the error number if there is one: in '/var/Fun.php Error 1062: Duplicate entry' it
  // is found at 13 and the path is dropped. Without a match the search gives -1, which slice would
  // take as the last character alone, hence the lower bound of 0.
  return text.slice(Math.max(0, text.search(/Error \d+:/)))
}

function renderFacts(facts: RawSetFacts, { t }: IanseoSetsViewModel['i18n']): Html {
  // Gives false for an empty list, so that a heading without names is left out.
  const list = (title: string, names: readonly string[]) =>
    names.length > 0 &&
    html`
      <section>
        <h3>${title} <span class="mw-pill">${names.length}</span></h3>
        <p class="mw-muted">${names.join(' · ')}</p>
      </section>`
  // The ages are added in brackets only where ageBand has something to say; a class open to all
  // keeps its bare label.
  const classes = facts.classes.map(({ label, ...ages }) => (ageBand(ages) ? `${label} (${ageBand(ages)})` : label))
  // Faces that are not the default are marked as optional.
  const faces = facts.targetFaces.map(({ name, isDefault }) =>
    isDefault ? name : `${name} (${t('ianseoSets.detail.optional', 'optional')})`,
  )
  return html`
    <p>${t('ianseoSets.detail.format', { ...facts }, '{distances} distance(s) of {ends} ends')}</p>
    ${list(t('ianseoSets.detail.divisions', 'Divisions'), facts.divisions)}
    ${list(t('ianseoSets.detail.classes', 'Classes'), classes)}
    ${list(t('ianseoSets.detail.individual', 'Individual events'), facts.individualEvents)}
    ${list(t('ianseoSets.detail.team', 'Team events'), facts.teamEvents)}
    ${list(t('ianseoSets.detail.targetFaces', 'Target faces'), faces)}
    ${
      facts.extras.length > 0 &&
      html`<p class="mw-muted">${t('ianseoSets.detail.extras', { tables: facts.extras.join(', ') }, 'Also creates: {tables}.')}</p>`
    }`
}

/** Asks for what a competition needs besides its rules; answers whether it was created. */
function createCompetition({ i18n, create }: IanseoSetsViewModel, set: CatalogSetEntry) {
  const { t } = i18n
  // The name starts as the set's label and the dates as those of the coming weekend, so the form
  // can be sent without typing anything.
  return openFormDialog({
    i18n,
    title: t('ianseoSets.create.button', 'Create a competition with this set'),
    values: { code: '', name: set.label, ...getNextWeekendDates() },
    // Reads the start date from the form's values to keep the end date from lying before it.
    fields: (form) => html`
      <div class="mw-fields">
        ${textField(form, 'name', t('ianseoSets.create.name', 'Name'), { required: true, isWide: true })}
        ${dayField(form, 'startDate', t('ianseoSets.create.from', 'From'), {
          required: true,
          hint: t('ianseoSets.create.help', 'Class age bands follow the season of the start date, as in Ianseo.'),
        })}
        ${dayField(form, 'endDate', t('ianseoSets.create.to', 'To'), { min: form.values.startDate })}
        ${textField(form, 'code', t('ianseoSets.create.code', 'Competition code'), {
          hint: t('ianseoSets.create.codeHelp', 'Up to 8 letters or digits. Left empty, it is made up.'),
          attributes: html`maxlength="8" pattern="[A-Za-z0-9]*"`,
        })}
      </div>`,
    saveLabel: t('ianseoSets.create.submit', 'Create'),
    // If creating fails, the rejection leaves before the true is reached, so a failure does not
    // pass for a created competition.
    async save(competition) {
      await create(set, competition)
      return true
    },
  })
}

/** Shows what a set holds, and creates a competition from it. */
export async function openSet(vm: IanseoSetsViewModel, set: CatalogSetEntry) {
  const { t } = vm.i18n
  // Belongs to this one opening of the drawer. `renderState` reads it at each draw, so changing it
  // has no effect on the screen until the drawer is drawn again.
  const state = { facts: null as RawSetFacts | null, error: '' }

  // The known failure is asked for first, since such a set never gets facts and would otherwise
  // show the waiting line for good.
  const renderState = () => {
    if (set.error) {
      return html`
        <p class="mw-alert mw-alert--danger"><strong>${t('ianseoSets.detail.brokenTitle', 'Ianseo itself cannot create this set.')}</strong> ${shortError(set.error)}</p>
        <p>${t('ianseoSets.detail.brokenHelp', 'The error comes from the federation files in Ianseo; it has to be fixed there.')}</p>`
    }
    if (state.error) return html`<p class="mw-alert mw-alert--danger" role="alert">${state.error}</p>`
    if (!state.facts) return html`<p class="mw-waiting" role="status">${t('ianseoSets.loading', 'Loading…')}</p>`
    return html`
      ${vm.mayCreate && html`<button class="mw-btn mw-btn--primary" type="button" data-role="create">${t('ianseoSets.create.button', 'Create a competition with this set')}</button>`}
      ${renderFacts(state.facts, vm.i18n)}`
  }
  // Parts that are empty are filtered out before joining, so no separator is left hanging.
  const place = [set.typeLabel, set.name, t('ianseoSets.detail.subRule', { n: set.subRule }, 'sub-rule {n}')]
  const drawer = openDrawer({
    i18n: vm.i18n,
    title: set.label,
    content: () => html`<p class="mw-muted">${place.filter(Boolean).join(' · ')}</p>${renderState()}`,
  })
  // Bound to the drawer and not to the button, which does not exist until the facts have arrived.
  on(drawer.element, 'click', '[data-role=create]', async () => {
    // When the dialog ends without a competition, the drawer stays open with the set in view.
    if (!(await createCompetition(vm, set))) return
    drawer.close()
    location.hash = '#/tournament'
  })
  // The drawer already shows the reason, and there is nothing more to load.
  if (set.error) return
  try {
    state.facts = await vm.readFacts(set)
  } catch {
    state.error = t('ianseoSets.errors.set', 'This set could not be loaded.')
  }
  // Needed after success and failure alike, to replace the waiting line.
  drawer.draw()
}
