import checkIcon from 'lucide-static/icons/check.svg?raw'
import medalIcon from 'lucide-static/icons/medal.svg?raw'
import type { ImagePage, ScreenColors } from '../../../core/engine/display/screens'
import type { Cell, Slide } from '../../../core/engine/display/slides'
import type { Translate } from '../../../core/i18n/i18n'
import { type Html, html } from '../../../core/ui/html'
import { icon } from '../../../core/ui/icons/icons'

/** How rows stand: in a table, or each match on one line, or on two where that leaves no room for the names. */
export type Layout = 'table' | 'line' | 'lines'

/** One picture of an area: a text, an image, or some of the rows of a page. */
export type Shown =
  { kind: 'text' | 'notice' | 'message'; text: string } | ({ kind: 'rows'; layout: Layout } & Slide) | ImagePage

const medalNames = (t: Translate) => ({
  gold: t('tv.medal.gold', 'Gold'),
  silver: t('tv.medal.silver', 'Silver'),
  bronze: t('tv.medal.bronze', 'Bronze'),
})

const table = ({ columns, rows }: Slide, t: Translate) => html`
    <table class="${columns.length > 2 && 'has-result'}">
      <thead><tr>${columns.map((column) =>
        typeof column === 'string'
          ? html`<th scope="col">${column}</th>`
          : html`<th scope="col" class="is-${column.medal}">${icon(medalIcon, { label: medalNames(t)[column.medal] })}</th>`,
      )}</tr></thead>
      <tbody>${rows.map((row) => html`<tr>${row.map((cell) => html`<td class="${typeof cell === 'number' && 'is-figure'}">${cell}</td>`)}</tr>`)}</tbody>
    </table>`

/** A side of a match or its score. Winners are marked at the outer side of their names. */
function cellOf(cell: Cell, place: number): Html {
  if (typeof cell !== 'object') return html`<span>${cell}</span>`
  if ('score' in cell) return html`<b>${cell.score}</b>`
  return html`<strong>${!place && icon(checkIcon)} ${cell.winner} ${place > 0 && icon(checkIcon)}</strong>`
}

const matches = ({ columns, rows }: Slide, layout: Layout) => html`
    <ol class="is-on-${layout}">
      ${rows.map(
        ([match, target, ...sides]) => html`
        <li>
          <small>${match}</small>
          <small>${target && `${columns[1]} ${target}`}</small>
          ${sides.map(cellOf)}
        </li>`,
      )}
    </ol>`

export function renderSlide(shown: Shown, t: Translate): Html {
  if (shown.kind === 'rows') {
    const { layout, title, subtitle } = shown
    return html`
      <div class="player-slide player-slide--rows">
        <header><h2>${title}</h2>${subtitle && html`<p>${subtitle}</p>`}</header>
        ${layout === 'table' ? table(shown, t) : matches(shown, layout)}
      </div>`
  }
  if (shown.kind === 'image') {
    return html`<div class="player-slide player-slide--image"><img src="${shown.src}" alt="${shown.name}"></div>`
  }
  return html`<div class="player-slide player-slide--${shown.kind}"><p>${shown.text}</p></div>`
}

/** Hands the colours of a screen to the style sheet, by Ianseo's names. */
export function setColors(area: HTMLElement, colors: ScreenColors) {
  for (const [column, color] of Object.entries(colors)) area.style.setProperty(`--${column}`, color)
}

const SMALLEST = 4

/** Makes the text smaller until all of it fits. */
export function fitText(area: HTMLElement, size: number) {
  const slide = area.firstElementChild as HTMLElement | null
  if (!slide) return
  function fits(pixels: number) {
    slide!.style.fontSize = `${pixels}px`
    return slide!.scrollHeight <= slide!.clientHeight && slide!.scrollWidth <= slide!.clientWidth
  }
  if (fits(size)) return
  let [least, most] = [SMALLEST, size]
  while (most - least > 0.5) {
    const middle = (least + most) / 2
    if (fits(middle)) least = middle
    else most = middle
  }
  fits(least)
}
