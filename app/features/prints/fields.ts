/*
 * Maps each kind of print option to a function that draws its controls, so that a printout needs
 * to list only the kinds it wants. Each function gets the form, whose values it binds by field
 * name, and the view model, which supplies sessions, events and the tournament. Lists hold their
 * values as text, as START does; optionsOf in choices.ts turns them into numbers afterwards. A new
 * OptionKind needs an entry here, as the Record type demands one for each.
 */
import { groupLetter } from '../../core/engine/devices/device-target'
import { ownSessionName } from '../../core/engine/names'
import { DISTANCES } from '../../core/engine/ranking/distances'
import type { OptionKind } from '../../core/prints/catalog'
import type { Option } from '../../core/ui/form/combobox'
import { checkField, dayField, numberField, selectField, textField } from '../../core/ui/form/fields'
import type { Form } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { type Choices, roundsOf } from './choices'
import type { PrintsViewModel } from './prints.vm'

/**
 * An array serves kinds made of several controls, and an empty one stands for a kind that has
 * nothing to show.
 */
type Fields = (form: Form<Choices>, vm: PrintsViewModel) => Html | Html[]

/**
 * How many letters deviceGroup offers: it asks groupLetter for the indices 0 to 25. The non-null
 * assertion there relies on a letter for each of them, so raise this only together with
 * groupLetter.
 */
const GROUPS = 26

function sessionsOf({ state, i18n: { t } }: PrintsViewModel): Option[] {
  // Sessions of type Q count, and so do those whose type is empty or just blanks; sessions of
  // another type are left out.
  return state.sessions
    .filter(({ SesType }) => SesType === 'Q' || !SesType.trim())
    .map(({ SesOrder, SesName }) => {
      const label = t('prints.common.session', { n: SesOrder }, 'Session {n}')
      // The standard label goes in as well, and the result may be empty. Session 2 with a name of
      // its own, Morning, reads "2 · Morning"; without one it reads "Session 2".
      const name = ownSessionName(SesOrder, SesName, label)
      return { value: String(SesOrder), label: name ? `${SesOrder} · ${name}` : label }
    })
}

/**
 * Called once per kind when FIELDS is built; the function it returns runs at each drawing and so
 * reads the current sessions. With all set, the list opens with the value 0 for every session;
 * sessionRequired leaves that entry out, so that one has to be picked.
 */
const sessionField =
  (all: boolean): Fields =>
  (form, vm) => {
    const { t } = vm.i18n
    const every = { value: '0', label: t('prints.opt.allSessions', 'All sessions') }
    const choices = [...(all ? [every] : []), ...sessionsOf(vm)]
    return selectField(form, 'session', t('prints.opt.session', 'Session'), { choices })
  }

/**
 * Spread into the options of a field that should take the full width.
 */
const LARGE = { isWide: true }

/** The controls of each kind of choice. */
export const FIELDS: Record<OptionKind, Fields> = {
  session: sessionField(true),
  sessionAll: sessionField(true),
  sessionRequired: sessionField(false),

  showEmpty: (form, { i18n: { t } }) => checkField(form, 'showEmpty', t('prints.opt.showEmpty', 'Show empty targets')),

  filled: (form, { i18n: { t } }) =>
    checkField(form, 'filled', t('prints.opt.filled', 'With the arrows already scored')),

  notice: (form, { i18n: { t } }) =>
    textField(form, 'notice', t('prints.opt.notice', 'Line under the title'), {
      ...LARGE,
      attributes: html`placeholder="${t('prints.opt.noticePlaceholder', 'e.g. Unofficial results')}"`,
    }),

  /** Judges and the announcer need every name; what hangs on the wall must not have those. */
  anonymous: (form, { i18n: { t }, state }) =>
    state.hasOpponents
      ? html`<div class="mw-field--wide">${checkField(form, 'anonymous', t('prints.opt.anonymous', 'Some archers oppose publication: leave out their names'))}</div>`
      : [],

  backSource: (form, { i18n: { t } }) =>
    selectField(form, 'backSource', t('prints.opt.backSource', 'For'), {
      choices: [
        { value: 'qualification', label: t('prints.opt.backQualification', 'Qualification (target number)') },
        { value: 'individual', label: t('prints.opt.backIndividual', 'Individual finalists (seed)') },
        { value: 'team', label: t('prints.opt.backTeam', 'Team finalists (seed)') },
      ],
    }),

  // The values are texts because a list holds texts. optionsOf takes '1' as one per page and
  // anything else as two.
  perPage: (form, { i18n: { t } }) =>
    selectField(form, 'perPage', t('prints.opt.perPage', 'Size'), {
      choices: [
        { value: '2', label: t('prints.opt.perPage2', 'Two per A4 page (A5)') },
        { value: '1', label: t('prints.opt.perPage1', 'One per A4 page') },
      ],
    }),

  coefficient: (form, { i18n: { t } }) =>
    numberField(form, 'coefficient', t('prints.opt.coefficient', 'Faces per archer'), { min: 0.1, step: 0.5 }),

  signFields: (form, { i18n: { t } }) => [
    textField(form, 'signFirst', t('prints.sign.first', 'First line'), {
      attributes: html`placeholder="${t('prints.sign.firstPlaceholder', 'e.g. Practice field')}"`,
    }),
    textField(form, 'signSecond', t('prints.sign.second', 'Second line or arrow'), {
      attributes: html`placeholder="<  >  ^  v"`,
    }),
    textField(form, 'signQr', t('prints.sign.qr', 'QR code (link or text, optional)'), LARGE),
  ],

  docFields: (form, { i18n: { t } }) => [
    textField(form, 'docTitle', t('prints.doc.title', 'Title')),
    textField(form, 'docSubject', t('prints.doc.subject', 'Subject')),
    textField(form, 'docBody', t('prints.doc.body', 'Text (<qrcode>link</qrcode> makes a QR code)'), {
      ...LARGE,
      lines: 5,
    }),
  ],

  targetText: (form, { i18n: { t } }) =>
    textField(form, 'targetText', t('prints.opt.targets', 'Targets (e.g. 1-20, 25)'), {
      attributes: html`placeholder="1-20"`,
    }),

  /** By the letters that the console of the devices shows. */
  deviceGroup: (form, { i18n: { t } }) =>
    selectField(form, 'deviceGroup', t('prints.opt.deviceGroup', 'Device group (optional)'), {
      choices: [
        { value: '', label: '—' },
        ...Array.from({ length: GROUPS }, (_, index) => groupLetter(index)!).map((letter) => ({
          value: letter,
          label: letter,
        })),
      ],
    }),

  // Both ends may stay empty: the form then holds null, and optionsOf passes on 0. From 12 with no
  // end arrives as from 12, to 0.
  targetRange: (form, { i18n: { t } }) => [
    numberField(form, 'from', t('prints.opt.fromTarget', 'From target'), { min: 0 }),
    numberField(form, 'to', t('prints.opt.toTarget', 'To target'), { min: 0 }),
  ],

  printMode: (form, { i18n: { t } }) =>
    selectField(form, 'printMode', t('prints.opt.printMode', 'Content'), {
      choices: [
        { value: 'complete', label: t('results.scorecards.printMode.complete', 'Complete score card') },
        { value: 'template', label: t('results.scorecards.printMode.template', 'Template only') },
        { value: 'data', label: t('results.scorecards.printMode.data', 'Data only') },
      ],
    }),

  // ToNumDist limits the list to the distances that the tournament shoots: 2 keeps the first two.
  // If it is 0, undefined takes its place and slice returns the whole list, whereas slice(0, 0)
  // would leave none.
  distance: (form, { i18n: { t }, state }) =>
    selectField(form, 'distance', t('prints.opt.distance', 'Distance'), {
      choices: [
        { value: '0', label: t('prints.opt.allDistances', 'All distances') },
        ...DISTANCES.slice(0, state.tournament.ToNumDist || undefined).map((distance) => ({
          value: String(distance),
          label: String(distance),
        })),
      ],
    }),

  // Two lists, then three checkboxes that share one wide row, hence the wrapper around them.
  scoreCardLayout: (form, { i18n: { t } }) => [
    selectField(form, 'scLayout', t('prints.opt.scLayout', 'Layout'), {
      ...LARGE,
      choices: [
        { value: 'auto', label: t('prints.opt.scLayoutAuto', 'By archers a target (2x2 for 4)') },
        { value: 'horizontal', label: t('prints.opt.scLayoutHorizontal', '4 side by side, landscape (1x4)') },
      ],
    }),
    selectField(form, 'scHeader', t('prints.opt.scHeader', 'Header'), {
      ...LARGE,
      choices: [
        { value: 'page', label: t('prints.opt.scHeaderPage', 'Page header and footer (logos, sponsors)') },
        { value: 'card', label: t('prints.opt.scHeaderCard', 'Competition on each card') },
        { value: 'cardLogos', label: t('prints.opt.scHeaderCardLogos', 'Competition and logos on each card') },
        { value: 'none', label: t('prints.opt.scHeaderNone', 'None') },
      ],
    }),
    html`
      <div class="mw-field--wide mw-row">
        ${checkField(form, 'scFlags', t('prints.opt.scFlags', 'Club badges'))}
        ${checkField(form, 'scBarcode', t('prints.opt.scBarcode', 'Barcode'))}
        ${checkField(form, 'scQr', t('prints.opt.scQr', 'ScoreKeeper QR code (ISK-NG)'))}
      </div>`,
  ],

  // Two buttons instead of an input, so the form does not pick up the choice by itself: a click
  // handler in prints.view.ts reads data-kind and passes it to the view model. That handler finds
  // the printout through the surrounding form, so the buttons have to stay inside it.
  team({ values }, { i18n: { t } }) {
    // With type="button" a click does not submit the form, which would print. String() spells out
    // "false" for the button that is not pressed, since aria-pressed needs a value in both states.
    const kind = (team: boolean, label: string) =>
      html`<button type="button" data-kind="${team ? 'team' : 'individual'}" aria-pressed="${String(values.team === team)}">${label}</button>`
    const label = t('prints.opt.kind', 'Events')
    return html`
      <div class="mw-field" role="group" aria-label="${label}">
        <span class="mw-field__label">${label}</span>
        <div class="mw-segments">
          ${kind(false, t('prints.opt.individual', 'Individual'))}${kind(true, t('prints.opt.teams', 'Teams'))}
        </div>
      </div>`
  },

  maxPlaces: (form, { i18n: { t } }) =>
    numberField(form, 'maxPlaces', t('prints.opt.maxPlaces', 'First places (0 = all)'), { min: 0 }),

  // The events depend on the form's current values, so the list can differ after another choice.
  // The empty value stands for all events. An event CLT named Club teams reads "CLT · Club teams",
  // and one whose name equals its code shows the code once.
  event: (form, vm) => {
    const { t } = vm.i18n
    return selectField(form, 'event', t('prints.opt.event', 'Event'), {
      choices: [
        { value: '', label: t('prints.opt.allEvents', 'All events') },
        ...vm.eventsOf(form.values).map(({ code, name }) => ({
          value: code,
          label: name === code ? code : `${code} · ${name}`,
        })),
      ],
    })
  },

  // Two fixed words come before the rounds, whose values are numbers written as text. phaseIn in
  // choices.ts keeps "next" and "all" as they are and turns "4" into 4, so another word added here
  // has to be added there too.
  phase: (form, vm) => {
    const { t } = vm.i18n
    return selectField(form, 'phase', t('prints.opt.phase', 'Matches'), {
      choices: [
        { value: 'next', label: t('prints.opt.phaseNext', 'Next round to shoot') },
        { value: 'all', label: t('prints.opt.phaseAll', 'Every match') },
        ...roundsOf(vm.playedBy(form.values), t),
      ],
    })
  },

  day: (form, { i18n: { t } }) => dayField(form, 'day', t('prints.opt.day', 'Day')),

  // Each weight may go down to 0, in steps of 0.1.
  selectionCoeffs: (form, { i18n: { t } }) => [
    numberField(form, 'coefQual', t('prints.opt.coefQual', 'Qualification ×'), { min: 0, step: 0.1 }),
    numberField(form, 'coefArrow', t('prints.opt.coefArrow', 'Arrow average ×'), { min: 0, step: 0.1 }),
    numberField(form, 'coefRank', t('prints.opt.coefRank', 'Final place ×'), { min: 0, step: 0.1 }),
  ],
}
