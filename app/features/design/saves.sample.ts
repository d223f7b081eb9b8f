/*
 * Shows how a screen edits a competition and how edits that are not stored yet look. The markup
 * holds an empty place for the fields and a fixed list of one waiting and two refused saves.
 * Binding then loads the tournament, draws an input per entry of FIELDS, and hands each edit to
 * the save service, with the change callback drawing the fields again.
 */
import { codedError } from '../../core/errors'
import type { Save } from '../../core/services/save'
import { followCompetition } from '../../core/ui/competition-screen'
import { find, on, redraw } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { renderUnsaved } from '../../core/ui/unsaved/unsaved-list'
import type { DesignViewModel } from './design.vm'

const FIELDS = ['ToName', 'ToWhere', 'ToVenue'] as const

/**
 * The refused sample entered 290 while the error carries 288 as the stored score, so the two
 * values differ as in a real conflict.
 */
const changedByOther = codedError('CHANGED_MEANWHILE', 'errors.CHANGED_MEANWHILE', { stored: { score: 288 } })
const waiting: Partial<Save>[] = [
  { id: '1', state: 'waiting', label: 'Léa Marchand · 70 m', args: [] },
  { id: '2', state: 'refused', label: 'Jørgen Næss · 70 m', args: [{ score: 290 }], error: changedByOther },
  {
    id: '3',
    state: 'refused',
    label: 'Arc Club de Riom',
    args: [{}],
    error: codedError('ANSWER_LOST', 'errors.answerLost'),
  },
]

export const render = ({ i18n }: DesignViewModel) => html`
  <section class="mw-card">
    <h2 class="mw-card__title">${i18n.t('design.saves.live', 'Fields of the selected tournament, saved as they are left')}</h2>
    <div class="mw-fields" data-role="saved-fields"></div>
  </section>
  <section class="mw-card">
    <h2 class="mw-card__title">${i18n.t('shell.unsaved.title', 'Unsaved changes')}</h2>
    ${renderUnsaved(waiting as Save[], i18n)}
  </section>`

/** The small screen about a competition that the README shows, with three fields. */
export async function bind(container: HTMLElement, { locator }: DesignViewModel) {
  const tournamentService = locator.get('tournamentService')
  // The first callback loads the state; the nested one says how an edit changes that state.
  const vm = await followCompetition(
    locator,
    async (tournamentId) => ({ tournament: await tournamentService.getTournamentById(tournamentId) }),
    {
      unsaved: {
        tournament: {
          // Drops was and merges the rest into a new object, so the loaded tournament is not
          // mutated and was does not end up among its fields.
          updateTournament: ({ tournament }, _tournamentId, { was: _was, ...change }) => ({
            tournament: Object.assign({}, tournament, change),
          }),
        },
      },
    },
  )
  if (!vm) return
  const { saveService, tournamentId, state } = vm
  const place = find(container, 'saved-fields')
  const draw = () =>
    redraw(
      place,
      html`${FIELDS.map(
        (name) => html`
          <label class="mw-field">
            <span class="mw-field__label">${name}</span>
            <input class="mw-input" name="${name}" value="${state.tournament[name]}">
          </label>`,
      )}`,
    )

  on(place, 'change', 'input', ({ name, value }) => {
    // The previous value is read from the state before the save is handed over.
    const change = { [name]: value, was: { [name]: state.tournament[name as (typeof FIELDS)[number]] } }
    saveService.save('tournament', 'updateTournament', [tournamentId, change], { label: value })
  })
  vm.onChange(place, draw)
  vm.follow(place)
  draw()
}
