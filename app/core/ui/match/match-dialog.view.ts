/*
 * Turns an opened match into the text and markup of its dialog: banner, entry modes, both sides,
 * score card, closest arrow and conflict notice. The functions read a ShownMatch and assign
 * nothing to it; input comes back through the data-role, data-mode and name attributes that the
 * dialog listens to, so these must stay in step with its selectors. Scores are worked out from the
 * draft by previewOf on each call, so banner, sides and card agree as long as they are given the
 * same ShownMatch. Ends count from 0, and the row whose index equals opened.format.ends is the
 * shoot-off.
 */
import { type Match, phaseOf, winnerOf } from '../../engine/finals/bracket'
import { type MatchEntry, previewMatch } from '../../engine/finals/match-entry'
import { arrowValue } from '../../engine/scoring/arrows'
import type { Translator } from '../../i18n/i18n'
import { type Html, html } from '../html'
import type { ScoreCell } from '../scores/entry'
import { faceKeys, printOf } from '../scores/face-keys'
import { renderScoreCell, scoresAttributes } from '../scores/scores.view'
import { irmName } from './entered-text'
import { isOfSide, type MatchCells, type ShownMatch } from './match-cells'
import { decisionEnd, hasShootOff, lettersOf, previewOf, scoreOf, shownEnds } from './match-draft'
import { formatText } from './match-texts'

/** What the scorer may say of a side; a code that only others give stays until he chooses one of these. */
const STATUSES = [0, 5, 10, 15]

/**
 * Code 0 stands for no status, so its option carries the word “Status” itself. A code outside the
 * four offered ones falls through to irmName.
 */
function statusText(code: number, { t }: Translator): string {
  if (!code) return t('finals.irm.label', 'Status')
  if (code === 5) return t('finals.irm.5', 'Retired (DNF)')
  if (code === 10) return t('finals.irm.10', 'Did not start (DNS)')
  return code === 15 ? t('finals.irm.15', 'Disqualified (DSQ)') : irmName(code)
}

/** How the match stands, or ends, with what is typed. */
export function bannerOf(shown: ShownMatch): string {
  const { opened, draft, sides, i18n } = shown
  const { t } = i18n
  const preview = previewOf(draft, opened)
  // Same order as sides: a belongs to the first opponent, b to the second.
  const [a, b] = preview.map((side) => scoreOf(opened.state, side)) as [number, number]
  const winner = winnerOf(preview)
  if (winner) {
    // Compared by identity, so winner has to be one of the two row objects in preview. The
    // winner's score is put first: where the second side leads 2–6, the text says it wins 6–2.
    const isFirst = winner === preview[0]
    const text = { name: sides[isFirst ? 0 : 1]!.name, a: isFirst ? a : b, b: isFirst ? b : a }
    return t('finals.preview.win', text, '{name} wins {a}–{b}')
  }
  // Reached only without a winner. A tie that needs arrows gets its own hint, since the bare score
  // would not tell the scorer what to do next.
  return hasShootOff(draft, preview, opened)
    ? t('finals.preview.tie', 'Tie: enter the shoot-off arrows (and tick “closest” if they are equal).')
    : t('finals.preview.running', { a, b }, 'Current score {a}–{b}')
}

/**
 * The pressed button follows draft.mode, which the dialog sets from data-mode on a click. The help
 * text is left out for readers, who cannot type.
 */
export const renderModes = ({ draft: { mode }, opened: { state, match }, i18n, isReadOnly }: ShownMatch): Html => html`
  <div class="mw-segments" role="group" aria-label="${i18n.t('finals.mode.label', 'Entry mode')}">
    ${(
      [
        ['arrows', i18n.t('finals.mode.arrows', 'Arrow by arrow')],
        ['totals', i18n.t('finals.mode.totals', 'End totals')],
      ] as const
    ).map(
      ([id, label]) =>
        html`<button type="button" data-mode="${id}" aria-pressed="${String(id === mode)}">${label}</button>`,
    )}
  </div>
  <span class="mw-muted">${formatText(state.event, phaseOf(match[0].FinMatchNo), i18n)}</span>
  ${
    !isReadOnly &&
    html`<p class="match-help">${
      mode === 'arrows'
        ? i18n.t(
            'finals.mode.arrowsHelp',
            'Type values on the keyboard (10, X, 9 … M) or tap the keypad; the cursor moves on by itself.',
          )
        : i18n.t('finals.mode.totalsHelp', 'Type each end total; set points and the result are worked out for you.')
    }</p>`
  }`

/** Both scores, where a colleague has entered the match since it was opened. */
export function renderConflict({ opened, draft, i18n }: ShownMatch, theirs: MatchEntry): Html {
  const { t } = i18n
  const { state, match } = opened
  // Joins both scores in the order of the rows and puts the name of a status behind the score of
  // the side that has one.
  const scoresOf = (match: Match) =>
    match.map((side) => `${scoreOf(state, side)}${side.FinIrmType ? ` ${irmName(side.FinIrmType)}` : ''}`).join('–')
  // Each side of the other entry must match a row here in both match number and athlete. If one
  // athlete differs, the opponents themselves have changed and the two scores cannot be compared.
  const areSame = theirs.sides.every(({ matchNo, athlete }) =>
    match.some((row) => row.FinMatchNo === matchNo && row.FinAthlete === athlete),
  )
  // Both entries are scored against the same opened state, so the two results follow the same
  // rules of the event.
  const text = { stored: scoresOf(previewMatch(state, match, theirs)), own: scoresOf(previewOf(draft, opened)) }
  // “Save mine” is offered only for the same opponents; otherwise scores typed for one athlete
  // would be stored for another. It saves with their entry as the one that was seen, while the
  // other button drops the draft and refreshes the screen.
  return html`
    <div class="mw-alert mw-alert--warning" role="alert">
      <p>${
        areSame
          ? t('finals.conflict', text, 'Somebody else has entered this match meanwhile: {stored}. Yours is {own}.')
          : t('finals.conflictOther', 'An earlier match was corrected meanwhile: others stand in this one now.')
      }</p>
      <button class="mw-btn mw-btn--secondary" type="button" data-role="theirs">${areSame ? t('shell.unsaved.keepOther', 'Keep the other') : t('common.close', 'Close')}</button>
      ${areSame && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="mine">${t('shell.unsaved.overwrite', 'Save mine')}</button>`}
    </div>`
}

/** Both opponents with their scores, which stay in sight. */
export function renderSides(shown: ShownMatch): Html {
  const { opened, draft, sides, isReadOnly, i18n } = shown
  const { t } = i18n
  const preview = previewOf(draft, opened)
  // A format with winAt above 0 is won by set points: these are the large figure then, with the
  // arrow total in points below. Otherwise the large figure is the total and stands alone.
  const hasSets = opened.format.winAt > 0
  // A status that is not offered is added as a fifth option, so that the list can still show it:
  // 20 would give 0, 5, 10, 15, 20. Readers see the list only where a status is set, and disabled.
  // The dialog takes the side from the last character of the name irm-0 or irm-1.
  return html`
    ${sides.map(({ name, origin, seed }, index) => {
      const row = preview[index as 0 | 1]
      const { irm } = draft.sides[index as 0 | 1]
      const codes = STATUSES.includes(irm) ? STATUSES : [...STATUSES, irm]
      return html`
        <div class="match-side ${row.FinWinLose === 1 && 'is-winner'}">
          <small class="match-side__seed">${seed || ''}</small>
          <span class="match-side__name"><strong>${name}</strong><span class="mw-muted">${origin}</span></span>
          <span class="match-side__score">
            <strong aria-label="${hasSets ? t('finals.sets', 'Sets') : t('finals.total', 'Total')}: ${name}">${scoreOf(opened.state, row)}</strong>
            ${hasSets && html`<span class="mw-muted">${t('finals.totalPts', { n: row.FinScore }, '{n} pts')}</span>`}
          </span>
          ${
            (!isReadOnly || irm > 0) &&
            html`
              <select class="mw-input match-side__status" name="irm-${index}" aria-label="${t('finals.irm.label', 'Status')}: ${name}" data-lock-write ${isReadOnly && html`disabled`}>
                ${codes.map((code) => html`<option value="${code}" ${code === irm && html`selected`}>${statusText(code, i18n)}</option>`)}
              </select>`
          }
        </div>`
    })}`
}

/**
 * With five ends, 0 to 4 read E1 to E5 and 5 reads as the shoot-off.
 */
const endName = (end: number, { opened, i18n: { t } }: ShownMatch) =>
  end === opened.format.ends ? t('finals.so', 'Shoot-off') : t('finals.endShort', { n: end + 1 }, 'E{n}')

/** What stands behind the decision: "E4 27–28 · Shoot-off 10–9". Empty where nothing does. */
export function textBehind(shown: ShownMatch): string {
  const { draft, opened } = shown
  const decided = decisionEnd(draft, opened)
  // 0 means that the ends have not decided the match, so nothing can stand behind a decision.
  if (!decided) return ''
  // The shoot-off arrows go behind the ends as one more entry, which gives them the index that
  // endName knows as the shoot-off. The trim leaves an empty string where no arrow is entered, so
  // that the entry is skipped below.
  const [a, b] = shownEnds(draft, opened).map((ends, side) => [
    ...ends,
    draft.sides[side]!.tiebreak.map(printOf).join(' ').trim(),
  ]) as [string[], string[]]
  // The decision is a count of ends and the index starts at 0, so end >= decided begins right
  // after it: decided after 3, index 3 is the first one listed, as E4. One side having something
  // is enough to list an end.
  return a
    .flatMap((own, end) => (end >= decided && (own || b[end]) ? `${endName(end, shown)} ${own}–${b[end]}` : []))
    .join(' · ')
}

/**
 * Draws one row with the cells of both sides and their sums. Set points are split from text such
 * as "2|2|2": index 2 gives +2, index 3 gives undefined and no figure, while a "0" is non-empty
 * text and does show as +0.
 */
function renderEnd(shown: ShownMatch, { cells, keys }: MatchCells, end: number): Html {
  const { opened, draft, entry, i18n } = shown
  const isShootOff = end === opened.format.ends
  const preview = previewOf(draft, opened)
  // A shoot-off is entered by arrows even where the ends are entered as totals, so its cells need
  // the keys of the face.
  const drawn = { entry, i18n, keys: isShootOff || draft.mode === 'arrows' ? faceKeys(shown.face) : keys }
  const sums = shownEnds(draft, opened)
  const own = cells.filter(({ row }) => row === end)
  return html`
    <div class="match-end ${end === entry.at?.row && 'is-current'} ${isShootOff && 'is-shoot-off'}" role="row">
      <span class="match-end__name" role="rowheader">${endName(end, shown)}</span>
      ${[0, 1].map((side) => {
        const points = preview[side as 0 | 1].FinSetPointsByEnd.split('|')[end]
        const shot = isShootOff && lettersOf(draft.sides[side as 0 | 1].tiebreak)
        // Of a single arrow there is nothing to add up.
        const sum = shot ? shot.length > 1 && arrowValue(shot) : draft.mode === 'arrows' && sums[side as 0 | 1][end]
        return html`
          <span class="match-end__cells" role="none">${own.filter((cell) => isOfSide(cell, side)).map((cell: ScoreCell) => renderScoreCell(cell, drawn))}</span>
          <span class="match-end__sum" role="gridcell">${sum}${!isShootOff && points && html` <b>+${points}</b>`}</span>`
      })}
    </div>`
}

/** The score card, end by end. */
export function renderCard(shown: ShownMatch, grid: MatchCells): Html {
  const { opened, draft, entry, isReadOnly, i18n } = shown
  // The rows come from the cells, in their order, so the card shows just those ends that
  // matchCells gives, the shoot-off included once it has cells.
  const rows = [...new Set(grid.cells.map(({ row }) => row))]
  // Six arrows stand on two lines, as on the paper card.
  const { arrows } = opened.format
  // Three arrows take three columns, six take three on two lines, and five also take three, with
  // the second line not full. A total needs one.
  const columns = draft.mode === 'totals' ? 1 : arrows > 3 ? Math.ceil(arrows / 2) : arrows
  // Only the first wrong cell is explained below the card.
  const wrong = grid.cells.find(({ state }) => state === 'wrong')
  return html`
    <div class="match-ends ${isReadOnly && 'is-fixed'}" style="--columns: ${columns}" ${scoresAttributes({ entry }, i18n.t('finals.card', 'Score card'))}>
      ${rows.map((end) => renderEnd(shown, grid, end))}
    </div>
    ${wrong && html`<p class="mw-alert mw-alert--danger">${wrong.label}: ${wrong.note}</p>`}`
}

/** Which arrow of a shoot-off was the closest, where there is one. */
export function renderClosest({ opened, draft, sides, isReadOnly, i18n }: ShownMatch, { cells }: MatchCells) {
  // Without a cell in the shoot-off row there is nothing to ask, and undefined is returned in
  // place of markup.
  if (!cells.some(({ row }) => row === opened.format.ends)) return
  const { t } = i18n
  return html`
    <div class="mw-row match-closest" role="group" aria-label="${t('finals.closestLabel', 'Closest to the centre')}">
      ${sides.map(
        ({ name }, index) => html`
          <label class="mw-check">
            <input type="checkbox" name="closest-${index}" data-lock-write ${draft.sides[index as 0 | 1].closest && html`checked`} ${isReadOnly && html`disabled`}>
            ${t('finals.closest', 'closest')}: ${name}
          </label>`,
      )}
    </div>`
}
