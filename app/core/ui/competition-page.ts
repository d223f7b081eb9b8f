import type { LockKey } from '../engine/locks/lock-bits'
import { phaseNamed } from '../engine/locks/locks'
import type { Operation } from '../engine/operations/declare'
import { tournamentOperations } from '../engine/tournaments/tournament.operations'
import type { I18n } from '../i18n/i18n'
import { type Html, html } from './html'
import { lockScope } from './lock/lock-scope'
import { lockNotice, lockToggleMarkup } from './lock/lock-toggle'
import { type PageHeader, pageHeader } from './page-header'

interface Competition {
  i18n: I18n
  tournamentId: number
  may: (operation: Operation) => boolean
}

interface Page extends Omit<PageHeader, 'lock'> {
  /** What protects all that the screen writes: its padlock stands beside the title, and a notice while it is locked. */
  phase?: LockKey
  /** Its size, such as `mw-page--wide`, and a class of its own. */
  look?: string
}

/** The frame of a screen about a competition. All in it that writes carries `data-lock-write`. */
export function competitionPage(vm: Competition, { phase, look, ...header }: Page, content: Html): Html {
  const lock = phase && {
    i18n: vm.i18n,
    tournamentId: vm.tournamentId,
    phase: phaseNamed(phase),
    isFixed: !vm.may(tournamentOperations.setLock),
  }
  return html`
    <div class="mw-page ${look}" ${lock && lockScope(lock.tournamentId, lock.phase)}>
      ${pageHeader({ ...header, lock: lock && lockToggleMarkup({ ...lock, compact: true }) })}
      ${lock && lockNotice(lock)}
      ${content}
    </div>`
}
