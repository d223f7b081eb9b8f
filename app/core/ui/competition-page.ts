import type { LockKey } from '../engine/locks/lock-bits'
import { phaseNamed } from '../engine/locks/locks'
import type { Operation } from '../engine/operations/declare'
import { tournamentOperations } from '../engine/tournaments/tournament.operations'
import type { I18n } from '../i18n/i18n'
import { type Html, html } from './html'
import { lockScope } from './lock/lock-scope'
import { lockNotice, lockToggleMarkup } from './lock/lock-toggle'

interface Competition {
  i18n: I18n
  tournamentId: number
  may: (operation: Operation) => boolean
}

interface Page {
  title: string
  /** What the screen is for, where its title does not say it. */
  lead?: string
  /** What protects all that the screen writes: its padlock stands beside the title, and a notice while it is locked. */
  phase?: LockKey
  /** The buttons beside the title. */
  actions?: Html | false
  /** Its size, such as `mw-page--wide`, and a class of its own. */
  look?: string
}

/** The frame of a screen about a competition. All in it that writes carries `data-lock-write`. */
export function competitionPage(vm: Competition, { title, lead, phase, actions, look }: Page, content: Html): Html {
  const lock = phase && {
    i18n: vm.i18n,
    tournamentId: vm.tournamentId,
    phase: phaseNamed(phase),
    isFixed: !vm.may(tournamentOperations.setLock),
  }
  return html`
    <div class="mw-page ${look}" ${lock && lockScope(lock.tournamentId, lock.phase)}>
      <header class="mw-page__header">
        <div>
          <h1 class="mw-page__title">${title}</h1>
          ${lead && html`<p class="mw-page__subtitle">${lead}</p>`}
        </div>
        <div class="mw-row">${actions}${lock && lockToggleMarkup(lock)}</div>
      </header>
      ${lock && lockNotice(lock)}
      ${content}
    </div>`
}
