/*
 * Turns raw SVG files into inline markup, either for a screen known by name or for a drawing that
 * the caller hands over. A name is looked up in one fixed table, with the dashboard's tiles as the
 * fallback. The drawing found there loses its own opening tag and gets a uniform one, and `icon`
 * then wraps it in a span that carries size, class and accessible name. `getIconSvg` stops before
 * the span and gives the bare drawing.
 */
import book from 'lucide-static/icons/book-open.svg?raw'
import bow from 'lucide-static/icons/bow-arrow.svg?raw'
import calendar from 'lucide-static/icons/calendar-days.svg?raw'
import code from 'lucide-static/icons/code-xml.svg?raw'
import bell from 'lucide-static/icons/concierge-bell.svg?raw'
import dice from 'lucide-static/icons/dices.svg?raw'
import signedPaper from 'lucide-static/icons/file-pen-line.svg?raw'
import frame from 'lucide-static/icons/focus.svg?raw'
import card from 'lucide-static/icons/id-card.svg?raw'
import layers from 'lucide-static/icons/layers.svg?raw'
import tiles from 'lucide-static/icons/layout-dashboard.svg?raw'
import grid from 'lucide-static/icons/layout-grid.svg?raw'
import checkedList from 'lucide-static/icons/list-checks.svg?raw'
import tasks from 'lucide-static/icons/list-todo.svg?raw'
import medal from 'lucide-static/icons/medal.svg?raw'
import megaphone from 'lucide-static/icons/megaphone.svg?raw'
import monitor from 'lucide-static/icons/monitor-play.svg?raw'
import printer from 'lucide-static/icons/printer.svg?raw'
import puzzle from 'lucide-static/icons/puzzle.svg?raw'
import shield from 'lucide-static/icons/shield-half.svg?raw'
import sliders from 'lucide-static/icons/sliders-horizontal.svg?raw'
import star from 'lucide-static/icons/star.svg?raw'
import rising from 'lucide-static/icons/trending-up.svg?raw'
import trophy from 'lucide-static/icons/trophy.svg?raw'
import upload from 'lucide-static/icons/upload.svg?raw'
import person from 'lucide-static/icons/user-round.svg?raw'
import { type Html, html, trustedHtml } from '../html'
import archers from './drawings/archers.svg?raw'
import devices from './drawings/devices.svg?raw'
import documentation from './drawings/documentation.svg?raw'
import field from './drawings/field.svg?raw'
import live from './drawings/live.svg?raw'
import registration from './drawings/registration.svg?raw'
import results from './drawings/results.svg?raw'
import roundRobin from './drawings/round-robin.svg?raw'
import runArchery from './drawings/run-archery.svg?raw'
import settings from './drawings/settings.svg?raw'
import teams from './drawings/teams.svg?raw'

/** One drawing for each family of screens. */
const DRAWINGS = {
  modules: grid,
  dashboard: tiles,
  tournament: calendar,
  tournaments: calendar,
  archers,
  teams,
  registration,
  registrations: registration,
  participants: checkedList,
  field,
  results,
  devices,
  finals: trophy,
  awards: medal,
  speaker: megaphone,
  display: monitor,
  records: rising,
  'final-report': signedPaper,
  'round-robin': roundRobin,
  'run-archery': runArchery,
  league: shield,
  live,
  documentation,
  settings,
  devtools: code,
  account: person,
  zedazire: frame,
  greffe: bell,
  accreditation: card,
  prints: printer,
  release: upload,
  design: sliders,
  achievements: star,
  assistant: tasks,
  'developer-wiki': puzzle,
  earchery: bow,
  'ianseo-sets': layers,
  rulebook: book,
  toss: dice,
}
/**
 * Follows the keys of the table, so a new entry there is a valid name at once. Several keys may
 * share a drawing, as 'tournament' and 'tournaments' do.
 */
export type IconName = keyof typeof DRAWINGS

/**
 * Counts own keys alone: with `in`, a name such as 'constructor' would pass and `drawingOf` would
 * return something that is no SVG text. The type guard is also what lets `drawingOf` index the
 * table with a plain string.
 */
export const hasIcon = (name: string): name is IconName => Object.hasOwn(DRAWINGS, name)

interface IconOptions {
  /** In pixels; without one the surroundings decide. */
  size?: number
  /**
   * Replaces the default 'mw-icon' and is not added to it; a caller who wants both has to name
   * both.
   */
  className?: string
  /** What a screen reader says; without one the icon is decoration. */
  label?: string
}

/**
 * Cuts after the first '>' that follows '<svg', so a comment ahead of the tag goes too: '<!-- a
 * --><svg width="24"><path/></svg>' becomes '<path/></svg>'. The closing tag stays, and `drawn`
 * relies on it. An attribute of the root that contains '>' would end the cut too early.
 */
const strokesOf = (svg: string) => svg.slice(svg.indexOf('>', svg.indexOf('<svg')) + 1)

/**
 * Attributes of the file's own root are lost, so stroke and fill set there have to come from the
 * style sheet. The view box is fixed, hence a drawing on another grid would come out cropped or
 * too small. The text goes in unescaped, which is why it must be a bundled file and no user input.
 */
const drawn = (svg: string) =>
  trustedHtml(`<svg viewBox="0 0 24 24" aria-hidden="true" focusable="false">${strokesOf(svg)}`)

/** Any line drawing on a grid of 24, such as `lucide-static/icons/plus.svg?raw`. */
export function icon(svg: string, { size, className = 'mw-icon', label }: IconOptions = {}): Html {
  // An empty label counts as none and hides the icon. The SVG inside is hidden in either case, so
  // a screen reader meets the name once, on the span.
  const name = label ? html`role="img" aria-label="${label}"` : html`aria-hidden="true"`
  return html`<span class="${className}" ${size && html`style="--icon-size: ${size}px"`} ${name}>${drawn(svg)}</span>`
}

/**
 * A missing name becomes the empty string, which is no key of the table, and so ends at the tiles
 * like any unknown name.
 */
const drawingOf = (name = '') => (hasIcon(name) ? DRAWINGS[name] : tiles)

export const getIconSvg = (name?: string) => drawn(drawingOf(name))

/** The icon of a family of screens; the dashboard's for a name that has none. */
export const renderIcon = (name?: string, { size, ...options }: IconOptions = {}) =>
  icon(drawingOf(name), { size: size || 24, ...options })
