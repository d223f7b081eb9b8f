import type { TVContentsRow, TVParamsRow, TVRulesRow, TVSequenceRow } from '../../db/schema/display'
import { type Fields, recordOf } from '../../records'
import { bytesToBase64 } from '../images'
import { DEFAULT_FONT, DEFAULT_TIME, isPageType, LEAST_TIME } from './page-types'
import { htmlToText, numberIn } from './texts'

/** The colours of a screen, by Ianseo's columns. */
export const DEFAULT_COLORS = {
  /** Rows 1, 3, 5, and those between them. */
  TV_TR_BGColor: '#FFFFFF',
  TV_TRNext_BGColor: '#FFFFCC',
  TV_TR_Color: '#000000',
  TV_TRNext_Color: '#000000',
  /** The table, and the area around it. */
  TV_Content_BGColor: '#FEFEFE',
  TV_Page_BGColor: '#FFFFFF',
  /** The headers of the columns. */
  TV_TH_BGColor: '#CCCCCC',
  TV_TH_Color: '#000000',
  /** The bar with the title. */
  TV_THTitle_BGColor: '#585858',
  TV_THTitle_Color: '#F4F4F4',
}
export type ColorColumn = keyof typeof DEFAULT_COLORS
export type ScreenColors = Record<ColorColumn, string>

const colorIn = (value: unknown) => /^#[\dA-F]{6}$/.exec(String(value).trim().toUpperCase())?.[0]

/** The colours that are given, else those that stand there, else the defaults. */
export function cleanColors(given: unknown, base: object = DEFAULT_COLORS): ScreenColors {
  const [wanted, standing]: Fields[] = [recordOf(given), recordOf(base)]
  return Object.fromEntries(
    Object.entries(DEFAULT_COLORS).map(([column, color]) => [
      column,
      colorIn(wanted![column]) ?? colorIn(standing![column]) ?? color,
    ]),
  ) as ScreenColors
}

interface PageFields {
  id: number
  order: number
  /** Seconds on screen. */
  time: number
}

/** A page with what the competition knows. */
export interface CompetitionPage extends PageFields {
  kind: 'page'
  /** One of `PAGE_TYPES`, or a kind that Ianseo alone shows. */
  type: string
  supported: boolean
  paramsId: number
  /** 0 for all. */
  session: number
  /** 0 for as many as fit. */
  rows: number
  /** The codes of events or categories; none for all. */
  events: string[]
}

interface Content extends PageFields {
  contentId: number
  name: string
  mime: string
}
export interface TextPage extends Content {
  kind: 'text'
  text: string
}
export interface ImagePage extends Content {
  kind: 'image'
  src: string
}
export type PageEntry = CompetitionPage | TextPage | ImagePage

/** A screen: pages that follow each other. */
export interface ScreenView {
  id: number
  name: string
  font: number
  colors: ScreenColors
  pages: PageEntry[]
}

export const splitCodes = (codes: unknown): string[] =>
  (Array.isArray(codes) ? codes : String(codes ?? '').split(/[|,;\s]/))
    .map((code) => String(code).trim())
    .filter(Boolean)

/** Those that keep their events among the teams'. Ianseo alone shows the last one. */
const TEAM_TYPES = ['FINT', 'RANKT', 'ABST']

export const isOfTeams = (type: string) => TEAM_TYPES.includes(type)

const textOf = (content: Uint8Array | string) =>
  typeof content === 'string' ? content : new TextDecoder().decode(content)

const bytesOf = (content: Uint8Array | string) =>
  typeof content === 'string' ? new TextEncoder().encode(content) : content

type PageRow = Pick<TVSequenceRow, 'TVSId' | 'TVSOrder' | 'TVSTime' | 'TVSTable' | 'TVSContent'>

/** A page as screens show it. A row that is missing reads as an empty one. */
export function pageView(
  { TVSId: id, TVSOrder: order, TVSTime, TVSTable, TVSContent }: PageRow,
  params: Partial<TVParamsRow> = {},
  content: Partial<TVContentsRow> = {},
): PageEntry {
  if (TVSTable === 'MM') {
    const { TVCName = '', TVCMimeType: mime = '', TVCContent = '' } = content
    const time = TVSTime || content.TVCTime || DEFAULT_TIME
    const fields = { id, order, time, contentId: TVSContent, name: TVCName, mime }
    return mime.startsWith('image/')
      ? { kind: 'image', ...fields, src: `data:${mime};base64,${bytesToBase64(bytesOf(TVCContent))}` }
      : { kind: 'text', ...fields, text: htmlToText(textOf(TVCContent)) }
  }
  const type = params.TVPPage || 'QUAL'
  return {
    kind: 'page',
    id,
    order,
    time: TVSTime || params.TVPTimeStop || DEFAULT_TIME,
    type,
    supported: isPageType(type),
    paramsId: TVSContent,
    session: params.TVPSession ?? 0,
    rows: params.TVPNumRows ?? 0,
    events: splitCodes(isOfTeams(type) ? params.TVPEventTeam : params.TVPEventInd),
  }
}

export const ruleView = (row: TVRulesRow, pages: PageEntry[] = []): ScreenView => ({
  id: row.TVRId,
  name: row.TVRName.trim(),
  font: row.TV_Carattere || DEFAULT_FONT,
  colors: cleanColors(row),
  pages: pages.toSorted((a, b) => a.order - b.order || a.id - b.id),
})

export const timeIn = (time: unknown) => Math.max(LEAST_TIME, numberIn(time) || DEFAULT_TIME)

/** What a competition page is to show; a field that is left out keeps what stands there. */
export interface PageParams {
  type?: string
  time?: number
  session?: number
  rows?: number
  events?: readonly string[] | string
}

/** Columns that Ianseo fills, with what a new page has there. */
const KEPT_NUMBERS = { TVPTimeScroll: 10, TVMaxPage: 0, TVP_Carattere: 0 }
const KEPT_TEXTS = {
  TVPViewNationName: '1',
  TVPNameComplete: '1',
  TVPViewTeamComponents: '1',
  TVPColumns: 'ALL',
  TVPDefault: '1',
  TVPViewPartials: '1',
  TVPViewDetails: '1',
  TVPPhasesInd: '',
  TVPPhasesTeam: '',
  TVPViewIdCard: '',
  TVPSettings: '',
  ...Object.fromEntries(Object.keys(DEFAULT_COLORS).map((column) => [column.replace('TV_', 'TVP_'), ''])),
}

type ParamsValues = Omit<TVParamsRow, 'TVPId' | 'TVPTournament'>

/** The row of a competition page, over the one that stands there; without its ids. */
export function pageParamsRow(given: PageParams, stored: Partial<TVParamsRow> = {}): ParamsValues {
  const standing: Fields = stored
  const wanted = given.type?.trim().toUpperCase() ?? ''
  const type = isPageType(wanted) ? wanted : stored.TVPPage?.trim() || 'QUAL'
  const codes = given.events === undefined ? undefined : splitCodes(given.events).join('|')
  const numbers = Object.entries(KEPT_NUMBERS).map(([name, first]) => [name, numberIn(standing[name], first)])
  const texts = Object.entries(KEPT_TEXTS).map(([name, first]) => [name, String(standing[name] ?? '').trim() || first])
  return {
    ...(Object.fromEntries([...numbers, ...texts]) as ParamsValues),
    TVPPage: type,
    TVPTimeStop: timeIn(given.time),
    TVPNumRows: Math.max(0, numberIn(given.rows ?? stored.TVPNumRows)),
    TVPSession: Math.max(0, numberIn(given.session ?? stored.TVPSession)),
    TVPEventInd: codes === undefined ? (stored.TVPEventInd ?? '').trim() : isOfTeams(type) ? '' : codes,
    TVPEventTeam: codes === undefined ? (stored.TVPEventTeam ?? '').trim() : isOfTeams(type) ? codes : '',
  }
}
