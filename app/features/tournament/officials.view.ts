/*
 * Builds the view of a tournament's officials: a tile that sums them up, the list with a button to
 * edit each, and the empty state that takes the list's place. The officials are read from
 * `state.officials` whenever something is drawn or pressed, so the view keeps no copy of its own.
 * Both kinds of click end in `open`, which works out the roles first and then shows the dialog,
 * either for the official pressed or for a role that `missingRole` picks.
 */
import pencilIcon from 'lucide-static/icons/pencil.svg?raw'
import addIcon from 'lucide-static/icons/plus.svg?raw'
import officialsIcon from 'lucide-static/icons/users.svg?raw'
import { JUDGE_TYPES, OFFICIAL_TYPES } from '../../core/engine/tournaments/official-input'
import type { Official } from '../../core/engine/tournaments/officials.store'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { on } from '../../core/ui/dom'
import { emptyState } from '../../core/ui/empty-state'
import { html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { openOfficial } from './official-dialog'
import { getOfficialIcon, getOfficialRoleDefinitions, missingRole, officialPersonName, roleLabel } from './officials'
import type { TournamentViewModel } from './tournament.vm'
import type { Tile, TournamentView } from './view'

/** Who judges the competition and who helps to run it. */
export function officialsView(vm: TournamentViewModel): TournamentView {
  const { i18n, state } = vm
  const { t } = i18n
  // Where nobody answers, the types that every Ianseo has.
  const involvedTypes = vm.tournamentService
    .listInvolvedTypes()
    .catch(() => OFFICIAL_TYPES.map(({ id, description }) => ({ ItId: id, ItDescription: description })))

  // Functions and not values, so that the permission is asked again each time the view is drawn.
  const mayAdd = () => vm.may(tournamentOperations.createJudge)
  const mayEdit = () => vm.may(tournamentOperations.updateJudge)

  function tile(): Tile {
    const { allJudges, responsibleJudge } = state.officials
    const isJudge = ({ typeId }: Official) => Object.values(JUDGE_TYPES).includes(typeId)
    // `n` counts everybody, `judges` only those with a judge's type: three judges and two others
    // give 5 officials and 3 judges.
    const counts = { n: allJudges.length, judges: allJudges.filter(isJudge).length }
    // Falsy without a responsible judge. The second line, the status and the tone all turn on this
    // one value, so they agree with each other.
    const name = responsibleJudge && officialPersonName(responsibleJudge, i18n)
    return {
      lines: [
        t('tournament.tile.officials.count', counts, '{n} {n|official|officials} · {judges} {judges|judge|judges}'),
        name
          ? t('tournament.tile.officials.chief', { name }, 'Chairman of judges: {name}')
          : t('tournament.tile.officials.noChief', 'No chairman of judges yet'),
      ],
      status: name
        ? t('tournament.tile.officials.ok', 'Chairman of judges named')
        : t('tournament.tile.officials.todo', 'Chairman of judges to name'),
      tone: name ? 'ok' : 'todo',
    }
  }

  function renderOfficial(official: Official) {
    const { id, typeDescription, typeId, license, countryName } = official
    // A type without a description still needs a text for the icon and the label, so type 7
    // becomes `Role7`.
    const role = typeDescription || `Role${typeId}`
    const name = officialPersonName(official, i18n)
    const edit = t('tournaments.cockpit.officials.edit', { name }, 'Edit: {name}')
    // A missing licence or country is filtered out before joining, so no separator is left
    // hanging. `data-official` carries the id that `bind` reads back.
    return html`
      <li class="mw-list__item" data-key="${id}">
        ${icon(getOfficialIcon(role))}
        <span class="mw-list__text">
          <strong class="mw-list__title">${name}</strong>
          <span class="mw-list__note">${[roleLabel(role, i18n), license, countryName].filter(Boolean).join(' · ')}</span>
        </span>
        ${mayEdit() && html`<button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-official="${id}" aria-label="${edit}" title="${edit}" data-lock-write>${icon(pencilIcon)}</button>`}
      </li>`
  }

  const addButton = () =>
    mayAdd() &&
    html`<button class="mw-btn mw-btn--primary" type="button" data-role="add-official" data-lock-write>${icon(addIcon)}${t('tournaments.cockpit.officials.addOfficial', 'Add official')}</button>`

  async function open(official?: Official) {
    const { ToType } = state.tournament
    const { allJudges } = state.officials
    const competition = { ToType, preferences: vm.preferences() }
    // The types are asked for once, when the view is built, and each opening awaits that same
    // promise; a refused request has already become the built-in types there.
    const roles = await getOfficialRoleDefinitions(competition, await involvedTypes, allJudges)
    // An official finds its role by type id. When there is no role, nothing opens.
    const role = official ? roles.find(({ typeId }) => typeId === official.typeId) : missingRole(roles, allJudges)
    if (role) await openOfficial(vm, roles, role, official)
  }

  return {
    id: 'officials',
    icon: officialsIcon,
    title: t('tournament.view.officials', 'Judges and field crew'),
    help: t(
      'tournament.help.officials',
      'Judges, chairman of judges and field crew. Each one gets their role on this tournament and can link their phone.',
    ),
    tile,
    // Of an empty list, the button stands in its place.
    actions: () => html`${state.officials.allJudges.length > 0 && addButton()}`,
    render() {
      const { allJudges } = state.officials
      if (allJudges.length)
        return html`<ul class="mw-card mw-card--flush mw-list">${allJudges.map(renderOfficial)}</ul>`
      return emptyState({
        icon: icon(officialsIcon),
        title: t(
          'tournaments.cockpit.officials.tip',
          'For an official competition, a responsible official is required.',
        ),
        action: addButton(),
      })
    },
    bind(root) {
      // `on` hands the pressed element to its handler; the wrapper drops it, or `open` would take
      // the button for an official.
      on(root, 'click', '[data-role=add-official]', async () => open())
      // The attribute is text and the ids are numbers, so "12" has to become 12 before the strict
      // comparison.
      on<HTMLElement>(root, 'click', '[data-official]', async ({ dataset }) =>
        open(state.officials.allJudges.find(({ id }) => id === Number(dataset.official))),
      )
    },
  }
}
