import closedIcon from 'lucide-static/icons/lock.svg?raw'
import openIcon from 'lucide-static/icons/lock-open.svg?raw'
import { isPhaseLocked, phaseById, phaseChangeEffect } from '../../engine/locks/locks'
import type { Translator } from '../../i18n/i18n'
import { onPageEvent } from '../../page-events'
import { on, redraw } from '../dom'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'
import { openConfirmDialog } from '../modal/dialogs'
import type { Services } from '../services'
import { applyLocks } from './lock-scope'
import { knownLocks, lockedPhase, readLocks, readLocksFrom, reloadLocks, rememberLocks } from './lock-state'

/** What a phase is called, empty for an id that is none. */
export function lockPhaseLabel(phase: number, { t }: Translator): string {
  const labels = {
    tournamentData: t('locks.phase.tournamentData', 'Tournament data'),
    participant: t('locks.phase.participant', 'Tournament and participants'),
    accreditation: t('locks.phase.accreditation', 'Accreditation'),
    qualification: t('locks.phase.qualification', 'Qualification'),
    flights: t('locks.phase.flights', 'Flights'),
    elimination: t('locks.phase.elimination', 'Eliminations'),
    individualFinals: t('locks.phase.individualFinals', 'Individual finals'),
    teamFinals: t('locks.phase.teamFinals', 'Team finals'),
    roundRobin: t('locks.phase.roundRobin', 'Round robin'),
    media: t('locks.phase.media', 'Media'),
    publication: t('locks.phase.publication', 'Online publication'),
    finalReport: t('locks.phase.finalReport', 'Final report'),
  }
  const known = phaseById(phase)
  return known ? labels[known.key] : ''
}

interface LockedPhase {
  tournamentId: number
  phase: number
}

export interface LockToggle extends LockedPhase {
  i18n: Translator
  /** The padlock alone: "Open" would read like a command beside other buttons. */
  compact?: boolean
  /** With the name of its phase in place of its state, where several padlocks stand together. */
  isNamed?: boolean
  /** For those who may not switch it: shows the state, and takes no press. */
  isFixed?: boolean
}

/** The padlock whose press is being answered. */
let atWork: LockedPhase | undefined

function renderState({ i18n, tournamentId, phase, compact, isNamed, isFixed }: LockToggle): Html {
  const { t } = i18n
  const isLocked = lockedPhase(tournamentId, phase)
  const label = lockPhaseLabel(phase, i18n)
  const state = isLocked ? t('locks.toggle.lockedReadOnly', 'Locked - read only') : t('locks.toggle.open', 'Open')
  const content = html`${icon(isLocked ? closedIcon : openIcon)}<span class="${compact && 'mw-visually-hidden'}">${isNamed ? label : state}</span>`
  const look = html`mw-lock-toggle ${isLocked && 'is-locked'} ${knownLocks(tournamentId) === undefined && 'is-unknown'}`
  if (isFixed) return html`<span class="${look}">${content}</span>`
  const isBusy = atWork?.tournamentId === tournamentId && atWork.phase === phase
  const title = isLocked
    ? t('locks.toggle.unlockTitle', { phase: label }, '{phase} is locked: changes are refused. Click to unlock.')
    : t('locks.toggle.lockTitle', { phase: label }, '{phase} is open. Click to lock it once it is finished.')
  return html`
    <button class="mw-btn mw-btn--secondary ${compact ? 'mw-btn--icon' : 'mw-btn--small'} ${look}" type="button" aria-pressed="${String(isLocked)}" aria-label="${t('locks.toggle.name', { phase: label, state }, '{phase}: {state}')}" title="${title}" ${isBusy && html`aria-busy="true"`}>${content}</button>`
}

/** A phase's padlock, through which it is locked and unlocked. It keeps itself up to date, wherever it stands. */
export function lockToggleMarkup(toggle: LockToggle): Html {
  const { tournamentId, phase, compact, isNamed, isFixed } = toggle
  if (!tournamentId || !phaseById(phase)) return html``
  return html`
    <span class="mw-lock" data-lock-tournament="${tournamentId}" data-lock-phase="${phase}" ${compact && html`data-lock-compact`} ${isNamed && html`data-lock-named`} ${isFixed && html`data-lock-fixed`}>${renderState(toggle)}</span>`
}

const toggleOf = ({ dataset }: HTMLElement) => ({
  tournamentId: Number(dataset.lockTournament),
  phase: Number(dataset.lockPhase),
  compact: 'lockCompact' in dataset,
  isNamed: 'lockNamed' in dataset,
  isFixed: 'lockFixed' in dataset,
})

/** Says in an area that the phase protects why nothing can be changed there, while it is locked. */
export const lockNotice = (toggle: LockToggle): Html => html`
  <div class="mw-lock-notice mw-alert mw-alert--warning" hidden>
    ${icon(closedIcon)}
    <p>
      <strong>${lockPhaseLabel(toggle.phase, toggle.i18n)}</strong><br>
      ${toggle.i18n.t('locks.banner.readOnly', 'This phase is locked: read only. Unlock it with the padlock to make changes.')}
    </p>
    ${lockToggleMarkup(toggle)}
  </div>`

/** What is asked before a phase is switched, with the phases that go along with it. */
function questionOf(toBlock: number, phase: number, locked: boolean, i18n: Translator) {
  const { t } = i18n
  const { changed } = phaseChangeEffect(toBlock, phase, locked)
  const name = { phase: lockPhaseLabel(phase, i18n) }
  const others = { phases: changed.map(({ id }) => lockPhaseLabel(id, i18n)).join(', ') }
  if (!locked) {
    return {
      title: t('locks.confirm.unlockTitle', name, 'Unlock {phase}?'),
      message: [
        t('locks.confirm.unlockMessage', name, '{phase} can be changed again.'),
        others.phases && t('locks.confirm.alsoUnlocks', others, 'Like in Ianseo, this also unlocks: {phases}.'),
      ].join(' '),
      confirmLabel: t('locks.confirm.unlock', 'Unlock'),
    }
  }
  return {
    title: t('locks.confirm.lockTitle', name, 'Lock {phase}?'),
    message: [
      t(
        'locks.confirm.lockMessage',
        name,
        'Changes to {phase} will be refused until it is unlocked. Everything stays readable (results, printouts).',
      ),
      others.phases && t('locks.confirm.alsoLocks', others, 'Like in Ianseo, this also locks: {phases}.'),
    ].join(' '),
    confirmLabel: t('locks.confirm.lock', 'Lock'),
  }
}

type Collaborators = Pick<Services, 'tournamentService' | 'saveService' | 'i18n' | 'toastService'>

/** Lets all padlocks of the page work, those drawn later too. */
export function initLockToggles({ tournamentService, saveService, i18n, toastService }: Collaborators) {
  const { t } = i18n
  readLocksFrom(tournamentService)

  function showLocks() {
    applyLocks(document.body)
    for (const toggle of document.querySelectorAll<HTMLElement>('.mw-lock')) {
      redraw(toggle, renderState({ i18n, ...toggleOf(toggle) }))
    }
  }

  async function showWork<Answer>(toggle: LockedPhase, work: () => Promise<Answer>): Promise<Answer> {
    atWork = toggle
    showLocks()
    try {
      return await work()
    } finally {
      atWork = undefined
      showLocks()
    }
  }

  async function switchPhase({ tournamentId, phase }: LockedPhase) {
    const toggle = { tournamentId, phase }
    const toBlock = await showWork(toggle, () => readLocks(tournamentId))
    const locked = !isPhaseLocked(toBlock, phase)
    if (!(await openConfirmDialog({ i18n, ...questionOf(toBlock, phase, locked, i18n) }))) return
    await showWork(toggle, async () => {
      // What the user has changed before still gets in.
      await saveService.whenIdle()
      rememberLocks(tournamentId, await tournamentService.setLock(tournamentId, { phase, locked }))
    })
    const name = { phase: lockPhaseLabel(phase, i18n) }
    toastService.success(
      locked
        ? t('locks.feedback.locked', name, '{phase} locked.')
        : t('locks.feedback.unlocked', name, '{phase} unlocked.'),
    )
  }

  // A failure reaches the user as that of a screen does.
  on<HTMLElement>(document.body, 'click', '.mw-lock > button', async (button) =>
    switchPhase(toggleOf(button.parentElement!)),
  )
  onPageEvent('mw:locks-changed', showLocks)
  onPageEvent('mw:lock-refused', reloadLocks)
  // Others may have switched a phase while the window was away.
  window.addEventListener('focus', showLocks)
}
