import { areAlike } from '../../records'
import './match-dialog.css'
import { matchAt } from '../../engine/finals/bracket'
import type { BracketDetail } from '../../engine/finals/bracket-detail'
import { matchStatus } from '../../engine/finals/bracket-rounds'
import { displayName, originOf } from '../../engine/finals/entrant-names'
import { type MatchEntry, turnsRound } from '../../engine/finals/match-entry'
import { holdsBack } from '../../engine/finals/progression'
import { phaseNamed } from '../../engine/locks/locks'
import { storedInstead } from '../../http/save-failures'
import { failureText } from '../../i18n/failures'
import type { SaveService } from '../../services/save.service'
import { find, on, redraw } from '../dom'
import { html } from '../html'
import { lockScope } from '../lock/lock-scope'
import { lockedPhase } from '../lock/lock-state'
import { lockNotice } from '../lock/lock-toggle'
import { confirmDrop, openConfirmDialog } from '../modal/dialogs'
import { renderFrame } from '../modal/frame'
import { createModalController, createModalRoot } from '../modal/modal'
import { cellAt, createScoreEntry, type Place, type ScoreCell, select, startEntry, step } from '../scores/entry'
import { bindScores } from '../scores/scores'
import { renderKeypad } from '../scores/scores.view'
import { type Brackets, mayHandOver, roundOf } from './hand-over'
import { matchCells, type ShownMatch, withTyped } from './match-cells'
import {
  bannerOf,
  renderCard,
  renderClosest,
  renderConflict,
  renderModes,
  renderSides,
  textBehind,
} from './match-dialog.view'
import {
  clearedEntry,
  type DraftMode,
  decisionEnd,
  draftMatch,
  isChanged,
  isEmptied,
  isLevel,
  openMatch,
  playedFrom,
  setClosest,
} from './match-draft'
import { keptMatch, matchDraftsOf, matchKey } from './match-drafts'

/** A save that takes longer goes on without the dialog, so that the next match can be entered. */
const PATIENCE_MILLISECONDS = 600

/** Why the dialog closes once nothing is left of what was typed in it. */
const IS_OVER: readonly string[] = ['saved', 'dropped', 'unchanged']

/** A screen that shows brackets, as far as the dialog of a match asks it. */
export interface MatchScreen extends Brackets {
  tournamentId: number
  /** The login of who types here. */
  user: string
  saveService: Pick<SaveService, 'isStored'>
  /** The event as it was read. */
  detail(): Pick<BracketDetail, 'team' | 'face'>
  mayEnterMatches(): boolean
  enterMatch(
    code: string,
    matchNo: number,
    entry: MatchEntry & { was: MatchEntry },
    label: string,
    shownIn: Element,
  ): Promise<unknown>
  refresh(): unknown
  /** Tells the dialog of all that others store, as long as it is open. */
  onChange(dialog: Element, listener: () => void): void
  /** Whether the winner of a team match goes on by a step of its own. */
  holdsTeams?: boolean
  /** Takes a code from a barcode reader, which may be at hand on phones. */
  scan?(code: string): void
  /** Lets the opponents change places, where the screen offers that. */
  swap?(code: string, matchNo: number): Promise<unknown>
}

/** A number half typed, with its place. */
const typingOf = ({ entry: { at, typed } }: ShownMatch) => (typed === null ? undefined : { at, typed })

const isSamePlace = (one: Place | null, other: Place | null) => one?.row === other?.row && one?.column === other?.column

const isToFill = ({ value, disabled }: ScoreCell) => !value && !disabled

/** Begins where something is missing. Totals that are all there are typed over, from the first one on. */
function begin(shown: ShownMatch) {
  const { entry } = shown
  const { cells, ...grid } = matchCells(shown)
  startEntry({ entry, cells })
  const first = cells.find(({ disabled }) => !disabled)
  if (first && !entry.at && typeof grid.keys === 'number') select({ ...grid, cells, entry }, first)
}

const phaseFor = ({ team }: Pick<BracketDetail, 'team'>) => phaseNamed(team ? 'teamFinals' : 'individualFinals')

function describe(screen: MatchScreen, code: string, matchNo: number): ShownMatch {
  const { i18n, tournamentId } = screen
  const detail = screen.detail()
  const bracket = screen.brackets().get(code)!
  const match = matchAt(bracket, matchNo)!
  const kept = keptMatch(matchDraftsOf(screen), bracket, match)
  const opened = { ...openMatch(bracket, match), ...(kept && { was: kept.was }) }
  const shown: ShownMatch = {
    i18n,
    opened,
    face: detail.face,
    draft: kept?.draft ?? draftMatch(opened),
    entry: createScoreEntry('match'),
    isReadOnly: !screen.mayEnterMatches() || lockedPhase(tournamentId, phaseFor(detail)),
    sides: match.map(({ FinAthlete }) => {
      const entrant = screen.entrant(FinAthlete)
      return { name: displayName(entrant) || '?', origin: originOf(entrant), seed: entrant?.rank ?? 0 }
    }),
  }
  begin(shown)
  Object.assign(shown.entry, kept?.typing)
  return shown
}

/** Opens a match to be scored or corrected; whoever may only read sees its ends. */
export function openMatchDialog(screen: MatchScreen, code: string, matchNo: number) {
  const { i18n, tournamentId } = screen
  const { t } = i18n
  const shown = describe(screen, code, matchNo)
  const title = roundOf(screen, code, matchNo)
  const phase = phaseFor(screen.detail())
  const drafts = matchDraftsOf(screen)
  const key = matchKey(screen.detail().team, code, matchNo)
  let isSaving = false
  let problem = ''
  let theirs: MatchEntry | undefined

  /** Whether anything is typed here that is not stored, half a number included. */
  const hasChanged = ({ draft, opened } = withTyped(shown)) => isChanged(draft, opened)

  const modal = createModalRoot('match-dialog')
  modal.innerHTML = renderFrame(
    { i18n, id: 'match-title', title },
    html`
      <div class="mw-modal__form" ${lockScope(tournamentId, phase)}>
        ${lockNotice({ i18n, tournamentId, phase })}
        <div class="match" data-role="match">
          <div class="match-modes" data-role="modes"></div>
          <div class="match-sides" data-role="sides"></div>
          <div class="match-card" data-role="card"></div>
          <div class="match-asked" data-role="asked"></div>
          <div class="match-keypad" data-role="keypad"></div>
        </div>
        <div class="mw-modal__footer" data-role="footer"></div>
      </div>`,
  ).toString()
  document.body.append(modal)

  function renderFooter(typed: ShownMatch) {
    const status = matchStatus(shown.opened.match)
    const isScored = status === 'live' || status === 'done'
    if (shown.isReadOnly) {
      return html`<button class="mw-btn mw-btn--primary" type="button" data-mw-modal-close="cancel">${t('common.close', 'Close')}</button>`
    }
    return html`
      ${isScored && html`<button class="mw-btn mw-btn--ghost" type="button" data-role="clear">${t('finals.clearMatch', 'Clear match')}</button>`}
      ${status === 'ready' && screen.swap && !hasChanged(typed) && html`<button class="mw-btn mw-btn--ghost" type="button" data-role="swap" title="${t('finals.setup.swapHelp', 'The two opponents change places on the target (before the match is scored).')}">${t('finals.setup.swap', 'Swap opponents')}</button>`}
      <p class="match-banner" role="status">${problem ? html`<span class="mw-field__error">${problem}</span>` : bannerOf(typed)}</p>
      <button class="mw-btn mw-btn--secondary" type="button" data-mw-modal-close="cancel">${t('common.cancel', 'Cancel')}</button>
      <button class="mw-btn mw-btn--primary" type="button" data-role="save" data-lock-write ${isSaving && html`aria-busy="true"`}>${t('common.save', 'Save')}</button>`
  }

  function draw() {
    const { entry, draft, opened } = shown
    const { cells } = matchCells(shown)
    // The last arrow may have ended the match, or a shoot-off have come up behind it.
    if (entry.hasMovedOn && cellAt({ cells, entry })?.disabled) entry.at = null
    entry.at ??= cells.find(isToFill) ?? null
    const grid = matchCells(shown)
    const typed = withTyped(shown)
    // A phone may load its page anew at any time.
    drafts.set(key, hasChanged(typed) ? { draft, was: opened.was, typing: typingOf(shown) } : undefined)
    find(modal, 'match').inert = isSaving
    redraw(find(modal, 'modes'), renderModes(shown))
    redraw(find(modal, 'sides'), renderSides(typed))
    redraw(find(modal, 'card'), renderCard(typed, grid))
    redraw(find(modal, 'asked'), html`${renderClosest(shown, grid)}${theirs && renderConflict(shown, theirs)}`)
    redraw(find(modal, 'keypad'), shown.isReadOnly ? html`` : renderKeypad(i18n, grid.keys))
    redraw(find(modal, 'footer'), renderFooter(typed))
  }

  async function save(entry: MatchEntry, was: MatchEntry) {
    if (isSaving || !(await mayHandOver(screen, code, matchNo, entry))) return
    isSaving = true
    problem = ''
    theirs = undefined
    draw()
    const label = `${title}: ${shown.sides.map(({ name }) => name).join(' – ')}`
    const saving = screen.enterMatch(code, matchNo, { ...entry, was }, label, modal)
    const patience = new Promise((go) => setTimeout(go, PATIENCE_MILLISECONDS))
    try {
      await Promise.race([screen.saveService.isStored(saving), patience])
      controller.close('saved')
    } catch (error) {
      theirs = storedInstead(error) as MatchEntry | undefined
      if (!theirs) problem = failureText(error, i18n)
      isSaving = false
      draw()
      scores.focus()
      find(modal, 'asked').querySelector('[role=alert]')?.scrollIntoView({ block: 'nearest' })
    }
  }

  /** A total that its arrows cannot give: nobody wins by a stray key. */
  function findImpossible() {
    const { cells, most } = matchCells(shown)
    return shown.draft.mode === 'totals' ? cells.find(({ value }) => Number(value) > most) : undefined
  }

  /** Asks whether what stands behind the decision goes, as after a correction that ends the match earlier. */
  async function mayDelete(ends: string) {
    const n = decisionEnd(shown.draft, shown.opened)
    const isMeant = await openConfirmDialog({
      i18n,
      title: t('finals.behind.title', 'Delete what came after the decision?'),
      message: t('finals.behind.text', { n, ends }, 'The match was over after end {n}. This will be deleted: {ends}.'),
      confirmLabel: t('finals.behind.confirm', 'Delete and save'),
      cancelLabel: t('finals.behind.cancel', 'Back to the score card'),
      danger: true,
    })
    if (!isMeant) scores.focus()
    return isMeant
  }

  /** Saves what is typed over what stood there, or over what a colleague has entered since and was shown. */
  async function saveDraft(seen?: MatchEntry) {
    scores.settle()
    const { draft, opened } = shown
    const impossible = findImpossible()
    if (impossible) {
      select({ ...matchCells(shown), entry: shown.entry }, impossible)
      draw()
      return scores.focus()
    }
    if (isEmptied(draft, opened)) {
      problem = t('finals.emptied', 'Nothing is entered. To delete the result, use “Clear match”.')
      return draw()
    }
    const { state, match } = opened
    // Of a result that came from a phone, the winner may still have to be sent on.
    const isHeld = !screen.holdsTeams && holdsBack(state, match)
    const isToSend = !shown.isReadOnly && (isHeld || turnsRound(state, match, playedFrom(draft, opened)))
    const behind = !shown.isReadOnly && textBehind(shown)
    if (behind && !(await mayDelete(behind))) return
    if (seen || isToSend || behind || isChanged(draft, opened)) {
      return save(playedFrom(draft, opened), seen ?? opened.was)
    }
    controller.close('unchanged')
  }

  /** By keyboard, a match is not saved before it is told who was closer. */
  function finish() {
    if (isLevel(shown.draft, shown.opened)) modal.querySelector<HTMLElement>('[name^=closest-]')?.focus()
    else saveDraft()
  }

  const hasUnsaved = () => !shown.isReadOnly && (isSaving || hasChanged())

  async function askToDrop() {
    // The question takes the focus, which would end a number that is half typed.
    const [draft, typing] = [structuredClone(shown.draft), typingOf(shown)]
    if (await confirmDrop(i18n)) return controller.close('dropped')
    shown.draft = draft
    Object.assign(shown.entry, typing)
    draw()
    scores.focus()
  }

  const controller = createModalController(modal, {
    isOfScreen: true,
    initialFocus: '[data-scores]',
    hasUnsaved,
    onBeforeClose(reason) {
      if (IS_OVER.includes(reason) || !hasUnsaved()) return
      if (!isSaving) askToDrop()
      return false
    },
    onClose(reason) {
      if (IS_OVER.includes(reason)) drafts.set(key, undefined)
      modal.remove()
    },
  })

  function tellCode() {
    problem = t('results.pad.notice.code', 'That was a barcode, not a score. Nothing was entered.')
    draw()
  }

  const scores = bindScores(find(modal, 'match'), () => ({
    ...matchCells(shown),
    i18n,
    entry: shown.entry,
    scan: screen.scan ?? (shown.draft.mode === 'totals' ? undefined : tellCode),
    redraw() {
      problem = ''
      draw()
    },
    /** Enter goes on in the order of typing, and saves once there is nothing left to type or to tell. */
    confirm(isTyped) {
      const { entry } = shown
      const grid = { ...matchCells(shown), entry }
      const missing = grid.cells.find(isToFill)
      const at = cellAt(grid)
      // Behind a place that an Enter too many leaves out, all that follows would be the other side's.
      const isLeftOut = !isTyped && at && isToFill(at)
      // Whoever corrects one total may go on to correct the next.
      if (at && !isLeftOut && (isTyped || typeof grid.keys === 'number') && step(grid, 1)) return
      if (!missing) finish()
      else if (entry.hasMovedOn) entry.hasMovedOn = false
      else if (isLeftOut || !step(grid, 1)) select(grid, missing)
    },
  }))

  on(modal, 'click', '[data-mode]', ({ dataset }) => {
    scores.settle()
    shown.draft.mode = dataset.mode as DraftMode
    begin(shown)
    draw()
    scores.focus()
  })
  on(modal, 'change', '[name^=irm-]', ({ name, value }) => {
    shown.draft.sides[Number(name.at(-1)) as 0 | 1].irm = Number(value)
    draw()
  })
  on(modal, 'change', '[name^=closest-]', ({ name, checked }) => {
    setClosest(shown.draft, Number(name.at(-1)), checked)
    draw()
  })
  on(modal, 'keydown', '[name^=closest-]', (_box, { key }) => {
    if (key === 'Enter') finish()
  })
  on(modal, 'click', '[data-role=save]', () => saveDraft())
  on(modal, 'click', '[data-role=mine]', () => saveDraft(theirs))
  on(modal, 'click', '[data-role=theirs]', () => {
    controller.close('dropped')
    screen.refresh()
  })
  on(modal, 'click', '[data-role=clear]', async () => {
    const { match, was } = shown.opened
    const isConfirmed = await openConfirmDialog({
      i18n,
      title: t('finals.clearMatch', 'Clear match'),
      message: t('finals.confirmClear', 'Clear every score of this match?'),
      confirmLabel: t('finals.clearMatch', 'Clear match'),
      danger: true,
    })
    if (isConfirmed) await save(clearedEntry(match), was)
  })
  on(modal, 'click', '[data-role=swap]', async () => {
    controller.close('dropped')
    await screen.swap!(code, matchNo)
  })

  draw()
  controller.open()
  /** Where the dialog has begun by itself. */
  let begunAt = shown.entry.at
  // Until something is typed here, it shows what others store.
  screen.onChange(modal, () => {
    const bracket = screen.brackets().get(code)
    const match = bracket && matchAt(bracket, matchNo)
    if (!match || isSaving || hasChanged() || areAlike(match, shown.opened.match)) return
    const { entry } = shown
    Object.assign(shown, describe(screen, code, matchNo))
    // Whoever has gone to a place is about to type there.
    const isChosen = !isSamePlace(entry.at, begunAt) && cellAt({ ...matchCells(shown), entry })?.disabled === false
    if (isChosen) shown.entry = entry
    draw()
    if (!isChosen) begunAt = shown.entry.at
  })
}
