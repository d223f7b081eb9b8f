/*
 * Draws one archer in a drawer: the category, a form for each session, the status, the publication
 * choice and further details. The render functions are pure templates over the archer view model,
 * and `mayWrite` decides which controls they offer. `openArcherCard` creates the view model, opens
 * the drawer and binds delegated listeners that find their session through `data-session`. A
 * listener calls the view model, which changes its state and draws again, so nothing typed is kept
 * in the markup alone.
 */
import nextIcon from 'lucide-static/icons/arrow-right.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import { phaseNamed } from '../../core/engine/locks/locks'
import { licenceOf, ownSessionName } from '../../core/engine/names'
import type { OnlinePlace } from '../../core/engine/publication/online-places'
import { publicationOperations } from '../../core/engine/publication/publication.operations'
import type { ParticipationFlag } from '../../core/engine/registrations/participation-columns'
import type { ArcherRegistrationCard } from '../../core/engine/registrations/registration'
import { registrationOperations } from '../../core/engine/registrations/registrations.operations'
import { statusLabels } from '../../core/engine/registrations/status-labels'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { writeDay } from '../../core/i18n/typed'
import { on } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { helpTooltipMarkup } from '../../core/ui/help-tooltip/help-tooltip'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { lockScope } from '../../core/ui/lock/lock-scope'
import { lockNotice } from '../../core/ui/lock/lock-toggle'
import { openDrawer } from '../../core/ui/modal/drawer'
import { onlinePlaceTexts } from '../../core/ui/online-places'
import { type ArcherSession, type ArcherViewModel, createArcherViewModel } from './archer.vm'
import { shootText } from './archer-columns'
import { type Category, categoryOf, formatCategory } from './categories'
import { fixFlags, removeRegistration } from './changes'
import { createDetails } from './details'
import { flagMatrix } from './flags'
import type { RegistrationsViewModel } from './registrations.vm'
import { archerName, formatPlace, sessionLabel } from './roster'

/**
 * An empty label falls back to the value when the option is drawn.
 */
interface Choice {
  value: string | number
  label: string
}

/**
 * A chosen value that is missing from the choices gets an option of its own, so that the browser
 * does not silently show the first one instead. With choices A and B and C chosen, three options
 * appear and C is selected. An empty string or 0 counts as nothing chosen and adds none. Values
 * are compared strictly, so a number must arrive as a number.
 */
const select = (name: keyof Category, label: string, chosen: string | number, choices: readonly Choice[]) => html`
  <label class="mw-field">
    <span class="mw-field__label">${label}</span>
    <select class="mw-input" data-category="${name}" name="${name}" data-lock-write>
      ${Boolean(chosen) && !choices.some(({ value }) => value === chosen) && html`<option value="${chosen}" selected>${chosen}</option>`}
      ${choices.map(({ value, label }) => html`<option value="${value}" ${value === chosen && html`selected`}>${label || value}</option>`)}
    </select>
  </label>`

/**
 * Only the subclass can be emptied again, by its dash with the empty value, and its field is left
 * out where the competition has no subclasses. The names given to `select` are keys of `Category`,
 * which the change listener passes on to `archer.choose`.
 */
function renderCategory({ state: { category, choices }, i18n: { t } }: ArcherViewModel): Html {
  const classChoices = (rules: typeof choices.classes) =>
    rules.map(({ ClId, ClDescription }) => ({ value: ClId, label: ClDescription }))
  return html`
    <div class="mw-fields registrations-category">
      ${select(
        'divisionCode',
        t('registrations.division', 'Division'),
        category.divisionCode,
        choices.divisions.map(({ DivId, DivDescription }) => ({ value: DivId, label: DivDescription })),
      )}
      ${select('ageClassCode', t('registrations.ageClass', 'Category'), category.ageClassCode, classChoices(choices.ageClasses))}
      ${select('classCode', t('registrations.class', 'Class'), category.classCode, classChoices(choices.classes))}
      ${select(
        'targetFaceId',
        t('registrations.targetFace', 'Target face'),
        category.targetFaceId,
        choices.targetFaces.map(({ TfId, TfName }) => ({ value: TfId, label: TfName })),
      )}
      ${
        choices.subClasses.length > 0 &&
        select('subClassCode', t('registrations.subClass', 'Subclass'), category.subClassCode, [
          { value: '', label: '–' },
          ...choices.subClasses.map(({ code, label }) => ({ value: code, label })),
        ])
      }
    </div>`
}

/**
 * Draws the place as typed, or the stored one while nothing is typed. Target 0 stands for no place
 * and leaves the field blank. The view model has already removed the archer's own stored position
 * from `taken`, so his own letter does not count as occupied.
 */
function renderPlace({ session, field, place, taken }: ArcherSession, { i18n: { t } }: ArcherViewModel): Html {
  // Names every other archer on the target, as a letter followed by the name, so that the desk
  // sees why a letter is disabled.
  const others = [...taken].map(([letter, row]) => `${letter} ${archerName(row)}`)
  return html`
    <div class="registrations-place">
      <label class="mw-field">
        <span class="mw-field__label">${t('registrations.targetNumber', 'Target number')}</span>
        <input class="mw-input" name="target" data-session="${session}" inputmode="numeric" autocomplete="off" value="${place.target || ''}"
          placeholder="${field.last > 0 && `${field.first}–${field.last}`}" data-lock-write>
      </label>
      <div class="mw-field" role="group" aria-labelledby="registrations-letter-${session}">
        <span class="mw-field__label" id="registrations-letter-${session}">${t('registrations.targetPosition', 'Target position')}</span>
        <div class="mw-segments">
          ${field.letters.map(
            (letter) => html`
              <button type="button" data-letter="${letter}" data-session="${session}" aria-pressed="${String(letter === place.letter)}" ${taken.has(letter) && html`data-taken`} ${(taken.has(letter) || !place.target) && html`disabled`} data-lock-write>${letter}</button>`,
          )}
        </div>
      </div>
      ${others.length > 0 && html`<p class="mw-field__hint">${t('registrations.place.others', { names: others.join(', ') }, 'On this target: {names}')}</p>`}
    </div>`
}

/**
 * One form for each session, whether the archer is registered there or not. Without the right to
 * write, the place and the buttons are left out, while the flags stay visible but disabled.
 */
function renderSession(shown: ArcherSession, archer: ArcherViewModel, mayWrite: boolean): Html {
  const { session, name, entry, stored, flags, isMoved, isChanged, isSaving, problem } = shown
  const { i18n, state } = archer
  const { t } = i18n
  const label = sessionLabel(session, i18n)
  const ownName = ownSessionName(session, name, label)
  const next = formatCategory(state.category)
  // Division, age class and class are required before the button works. Target face and subclass
  // may stay empty.
  const isComplete = state.category.divisionCode && state.category.ageClassCode && state.category.classCode
  // The label follows what a submit would do. Without an entry it registers; with one, a changed
  // category comes before a moved place, though `archer.submit` sends both together. If neither
  // differs, `action` is false and no button is drawn.
  const action = !entry
    ? `${t('registrations.registerAction', 'Register')} ${next || '—'}`
    : isChanged
      ? `${t('registrations.changeTo', 'Change to')} ${next}`
      : isMoved && t('registrations.savePlace', 'Save the place')
  // Shows what is stored, not what is being typed: the category comes from the entry and the place
  // from `stored`. An archer moved from 3A to 5B in the form still reads 3A here until the save
  // has gone through. A stored target of 0 shows no place.
  const status = entry
    ? html`<span class="mw-pill mw-pill--success">${t('registrations.registered', 'Registered')} ${formatCategory(categoryOf(entry))}${stored.target > 0 && html` · ${formatPlace(stored)}`}</span>`
    : html`<span class="mw-pill">${t('registrations.notRegistered', 'Not registered')}</span>`
  return html`
    <form class="mw-card registrations-session ${entry && 'is-registered'}" data-session="${session}" data-key="session-${session}" novalidate>
      <div class="mw-card__header">
        <h3 class="mw-card__title">${label}</h3>
        ${status}
        ${ownName && html`<p class="mw-card__note">${ownName}</p>`}
      </div>
      ${
        entry &&
        entry.participation!.warnings.length > 0 &&
        html`
          <div class="mw-alert mw-alert--warning">
            ${icon(warningIcon)}
            <p>${t('registrations.participation.warningMessage', 'Only the first session should carry the event/finals participation flags for this division/class.')}</p>
            ${mayWrite && html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="fix-flags" data-session="${session}" data-lock-write>${t('registrations.participation.fixAction', 'Fix')}</button>`}
          </div>`
      }
      ${mayWrite && renderPlace(shown, archer)}
      <p class="mw-field__error" role="alert">${problem}</p>
      ${
        mayWrite &&
        action &&
        html`<button class="mw-btn mw-btn--primary" data-key="submit" ${!isComplete && html`disabled`} ${isSaving && html`aria-busy="true"`} data-lock-write>${action}</button>`
      }
      ${foldOut(
        {
          id: `registrations-flags-${session}`,
          title: t('registrations.participationFlags', 'Participation flags'),
          note: shootText(entry?.participation, i18n),
        },
        html`
          <div class="registrations-counts">
            ${flagMatrix(flags, i18n, html`data-session="${session}" ${!mayWrite && html`disabled`} data-lock-write`)}
            ${helpTooltipMarkup({
              label: t('registrations.participationFlags.help.aria', 'Help'),
              title: t('registrations.participationFlags.help.title', 'Checking what a registration counts for'),
              text: t(
                'registrations.participationFlags.help.text',
                '“Shoot” says that the archer shoots in this session, and “Event” that the score counts for a ranking of archers, teams or mixed teams. Whoever is ticked for the individual event in two sessions gets a wrong rank: only the first one should count. Check this before you print the lists.',
              ),
            })}
          </div>`,
      )}
      ${
        mayWrite &&
        entry &&
        html`<button class="mw-btn mw-btn--ghost registrations-remove" type="button" data-key="remove" data-role="remove" data-session="${session}" data-lock-write>${t('registrations.unregister', 'Unregister')}</button>`
      }
    </form>`
}

/**
 * One status for all of the archer's registrations, because `setStatus` sends the ids of all
 * entries.
 */
function renderStatus(archer: ArcherViewModel, mayWrite: boolean): Html {
  const { i18n } = archer
  // While a new status is being saved, `state.status` holds it. Afterwards it is undefined again,
  // also after a refusal, and the first entry's stored status shows. The nullish operator matters
  // here, since 0 is a status of its own and must not fall through.
  const chosen = archer.state.status ?? archer.entries()[0]?.EnStatus
  return html`
    <label class="mw-field">
      <span class="mw-field__label">${i18n.t('registrations.ianseo.status', 'Status')}</span>
      <select class="mw-input" data-role="status" name="status" ${!mayWrite && html`disabled`} data-lock-write>
        ${Object.entries(statusLabels(i18n)).map(
          ([status, label]) =>
            html`<option value="${status}" ${Number(status) === chosen && html`selected`}>${label}</option>`,
        )}
      </select>
    </label>`
}

/** Where results name somebody who opposes that, with the way there for whoever may publish them anew. */
function renderStillNamed(places: readonly OnlinePlace[], { i18n, may }: RegistrationsViewModel): Html {
  const texts = onlinePlaceTexts(i18n)
  const addresses = { live: '#/live', results: '#/tournament?view=infos', book: '#/tournament?view=infos' }
  // Without this right, the places are listed as plain text instead of links.
  const mayPublish = may(publicationOperations.readPublished)
  return html`
    <div class="mw-alert mw-alert--warning" role="status">
      ${icon(warningIcon)}
      <div>
        <p>${i18n.t('registrations.stillNamed', 'The name still stands online. It goes once these are published again:')}</p>
        <ul class="registrations-online">
          ${places.map((place) => html`<li>${mayPublish ? html`<a href="${addresses[place]}">${texts[place]}</a>` : texts[place]}</li>`)}
        </ul>
      </div>
    </div>`
}

/**
 * Lays out the whole drawer. `details` comes in already rendered because it keeps its own state,
 * and it is placed only for a registered archer whom the user may change.
 */
function renderArcher(vm: RegistrationsViewModel, archer: ArcherViewModel, details: Html): Html {
  const { i18n, card, state } = archer
  const { t } = i18n
  const { archerCode, clubCode, clubName, clubShortName, birthDate } = card.identity
  // The short name steps in only where the long one is missing, and the code alone is enough. "No
  // club" appears when all three are empty.
  const club = [clubCode, clubName || clubShortName].filter(Boolean).join(' ') || t('registrations.noClub', 'No club')
  const mayWrite = vm.may(registrationOperations.upsertRegistration)
  const sessions = archer.sessions()
  // The status is drawn only for a registered archer, and the publication checkbox stays disabled
  // until then. That checkbox carries no `data-lock-write`, unlike the other inputs here, because
  // an objection must be accepted even while the phase is locked.
  const isRegistered = archer.entries().length > 0
  return html`
    <div class="mw-stack registrations-archer" ${lockScope(vm.tournamentId, phaseNamed('participant'))}>
      ${lockNotice({ i18n, tournamentId: vm.tournamentId, phase: phaseNamed('participant'), isFixed: !vm.may(tournamentOperations.setLock) })}
      <p class="mw-muted">${[licenceOf(archerCode), club, birthDate && writeDay(birthDate, i18n.getLocale())].filter(Boolean).join(' · ')}</p>
      ${mayWrite && renderCategory(archer)}
      ${isRegistered && renderStatus(archer, mayWrite)}
      ${
        archer.isLost() &&
        html`
          <div class="mw-alert mw-alert--warning">
            ${icon(warningIcon)}
            <p>${t('registrations.lostOne', 'Registered, but in no session any more: register him in another one.')}</p>
          </div>`
      }
      ${sessions.map((session) => renderSession(session, archer, mayWrite))}
      ${!sessions.length && html`<p class="mw-muted">${t('registrations.noSessions', 'No sessions found in the current tournament.')}</p>`}
      <label class="mw-check registrations-publication">
        <input type="checkbox" data-role="publication" ${state.publicationOptOut && html`checked`} ${(!mayWrite || !isRegistered) && html`disabled`}>
        <span>${t('registrations.publicationOptOut', 'Opposes the publication of results: anonymous on public printouts and online')}</span>
      </label>
      ${state.publicationOptOut && card.namedOnline.length > 0 && renderStillNamed(card.namedOnline, vm)}
      <p class="mw-field__error" role="alert">${state.problem}</p>
      ${isRegistered && mayWrite && details}
      <button class="mw-btn mw-btn--secondary registrations-next" type="button" data-mw-modal-close="next">${t('registrations.next', 'Next archer')}${icon(nextIcon)}</button>
    </div>`
}

/**
 * Shows one archer, registered or not, with all sessions of the competition. Whoever is registered is shown in a session
 * of his own, the others in the given one. Whose licence was typed is known before his card is read.
 */
export async function openArcher(
  vm: RegistrationsViewModel,
  archerCode: string,
  onClose: () => void,
  session = 0,
  isByLicence = false,
) {
  // A blank code cannot identify one archer's card, so nothing is read and no drawer opens.
  if (!archerCode.trim()) {
    const { t } = vm.i18n
    return vm.toastService.info(
      t(
        'registrations.noLicenceNumber',
        'Archers without a licence number are changed together with others, in the participants tools.',
      ),
    )
  }
  // The drawer opens only after the card has arrived. If reading fails, the rejection goes to the
  // caller and nothing is shown here.
  const card = await vm.registrationService.getArcher(vm.tournamentId, archerCode)
  openArcherCard(vm, card, onClose, session).toggleAttribute('data-hasty', isByLicence)
}

/**
 * Opens the drawer for a card that the caller already holds, and returns its element. The order
 * matters: the details must exist before the drawer's content can render them, and the view model
 * can draw only once it has been given the drawer's element and draw function.
 */
export function openArcherCard(
  vm: RegistrationsViewModel,
  card: ArcherRegistrationCard,
  onClose: () => void,
  session = 0,
) {
  const archer = createArcherViewModel(vm, card)
  // The session the desk is working in; 0 means that none was given. Submitting a form moves it to
  // that form's session.
  let current = session
  /** One Enter too many must register nobody a second time. */
  function placeToStart(drawer: HTMLElement) {
    // Prefers the current session if the archer is registered there, then his first registered
    // one, then the current one. Say session 2 is given and he is registered only in 1: the cursor
    // goes to 1, where Enter makes `archer.submit` return without a change. In 2 it would have
    // registered him again.
    const own = archer.sessions().filter(({ entry }) => entry)
    const start = own.find(({ session }) => session === current)?.session ?? own[0]?.session ?? current
    // With session 0 and no registration, the first form is taken. Without the right to write
    // there is no target field, and the result is null.
    const form = start ? `form[data-session="${start}"]` : 'form'
    return drawer.querySelector<HTMLElement>(`${form} [name=target]`)
  }
  const details = createDetails(vm, archer)
  const { element, draw } = openDrawer({
    i18n: vm.i18n,
    title: () => archer.name,
    content: () => renderArcher(vm, archer, details.render()),
    // On a phone, the keyboard would cover what there is to see first.
    initialFocus: matchMedia('(hover: hover)').matches ? placeToStart : undefined,
    // Typed places and categories belong to the view model, other fields to the details, so both
    // must be asked.
    hasUnsaved: () => archer.hasUnsaved() || details.hasUnsaved(),
    onClose() {
      // "Next archer" does not register anybody, which a tired hand finds out too late.
      const isTaken = archer.entries().length || archer.sessions().some(({ isSaving }) => isSaving)
      // A registration that is still being saved counts as taken, since it may be waiting for an
      // answer while the desk moves on. Users who may not register anybody are not warned either.
      if (!isTaken && vm.may(registrationOperations.upsertRegistration)) {
        const { t } = vm.i18n
        vm.toastService.warning({ title: archer.name, message: t('registrations.notRegistered', 'Not registered') })
      }
      // A shorthand method does not bind its own name, so this calls the function passed to
      // `openArcherCard` and not itself.
      onClose()
    },
  })
  // Until this call the view model's draw function does nothing and it has no element in which to
  // show refusals, so it comes before the listeners below.
  archer.drawWith(element, draw)
  details.bind(element, draw)

  const sessionOf = ({ dataset }: HTMLElement) => Number(dataset.session)
  // Looks the entry up at the time of the click, so it is the current one. The assertion holds
  // because `renderSession` draws the remove and fix buttons only where there is an entry.
  const entryIn = (control: HTMLElement) =>
    archer.sessions().find(({ session }) => session === sessionOf(control))!.entry!

  // A select hands over strings, but the target face is compared as a number. Left as "3", it
  // would not equal the choice 3, and `select` would add a second option for it.
  on<HTMLSelectElement>(element, 'change', '[data-category]', ({ dataset, value }) =>
    archer.choose({ [dataset.category!]: dataset.category === 'targetFaceId' ? Number(value) : value }),
  )
  on(element, 'input', '[name=target]', (input) => archer.typeTarget(sessionOf(input), input.value))
  // Letters that are taken, or that have no target yet, are disabled and fire no click.
  on(element, 'click', '[data-letter]', (button) => archer.chooseLetter(sessionOf(button), button.dataset.letter!))
  // The selector needs an ancestor with `data-session`, which keeps the publication checkbox out,
  // as it stands outside the session forms. The box must carry its own `data-session` as well,
  // which `renderSession` passes to `flagMatrix`, and its name must be that of the flag.
  on(element, 'change', '[data-session] [type=checkbox]', (box) =>
    archer.setFlag(sessionOf(box), box.name as ParticipationFlag, box.checked),
  )
  on(element, 'change', '[data-role=status]', ({ value }) => archer.setStatus(Number(value)))
  on(element, 'change', '[data-role=publication]', ({ checked }) => archer.setPublicationOptOut(checked))
  // Both the button and Enter in the target field end here. Without `preventDefault` the browser
  // would send the form itself and leave the page.
  on<HTMLFormElement, 'submit'>(element, 'submit', 'form[data-session]', (form, event) => {
    event.preventDefault()
    current = sessionOf(form)
    return archer.submit(current)
  })
  // Removing a registration and fixing its flags bypass the archer view model: both work on the
  // stored entry through the list's view model.
  on(element, 'click', '[data-role=remove]', (button) => removeRegistration(vm, entryIn(button)))
  on(element, 'click', '[data-role=fix-flags]', (button) => fixFlags(vm, entryIn(button)))
  return element
}
