import { codedError } from '../../core/errors'
import type { Save } from '../../core/services/save.service'
import { selectedTournamentOf } from '../../core/services/session.service'
import { find, on, redraw } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { keepCurrent } from '../../core/ui/keep-current'
import { renderUnsaved } from '../../core/ui/unsaved/unsaved-list'
import type { DesignViewModel } from './design.vm'

const FIELDS = { name: 'ToName', location: 'ToWhere', venue: 'ToVenue' } as const
type Values = Record<keyof typeof FIELDS, string>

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

/**
 * Shows what is stored, and over it what its user has changed since. A change goes out with the value that stood there
 * before.
 */
export async function bind(container: HTMLElement, vm: DesignViewModel) {
  const { saveService, tournamentService } = vm
  const tournamentId = selectedTournamentOf(await vm.sessionService.load())
  if (!tournamentId) return
  const place = find(container, 'saved-fields')
  const read = () => tournamentService.getTournamentById(tournamentId)
  let tournament = await read()

  function valuesShown(): Values {
    const stored = Object.entries(FIELDS).map(([name, column]) => [name, tournament?.[column]])
    const unsaved = saveService.of('tournament', 'updateTournament').filter(({ args: [id] }) => id === tournamentId)
    return Object.assign(Object.fromEntries(stored), ...unsaved.map(({ args: [, change] }) => change))
  }

  function draw() {
    const values = valuesShown()
    redraw(
      place,
      html`${Object.keys(FIELDS).map(
        (name) => html`
          <label class="mw-field">
            <span class="mw-field__label">${name}</span>
            <input class="mw-input" name="${name}" value="${values[name as keyof Values]}">
          </label>`,
      )}`,
    )
  }

  function show(current: typeof tournament) {
    tournament = current
    draw()
  }

  on(place, 'change', 'input', ({ name, value }) => {
    const change = { [name]: value, was: { [name]: valuesShown()[name as keyof Values] } }
    saveService.save('tournament', 'updateTournament', [tournamentId, change], { label: value, onStored: show })
  })
  saveService.onChange(place, draw)
  keepCurrent(place, { saveService, read, show })
  draw()
}
