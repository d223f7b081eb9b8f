/*
 * Puts the entries of a screen into words, as a title with a few details. Pages of a competition
 * are named by their type, texts and images by their kind.
 */
import type { PageType } from '../../core/engine/display/page-types'
import type { PageEntry } from '../../core/engine/display/screens'
import type { Translate } from '../../core/i18n/i18n'

/**
 * The Record type makes the compiler ask for a label as soon as PageType gains a member.
 */
const pageLabels = (t: Translate): Record<PageType, string> => ({
  QUAL: t('tv.page.QUAL', 'Qualification ranking by category'),
  ABS: t('tv.page.ABS', 'Event ranking'),
  FIN: t('tv.page.FIN', 'Individual matches'),
  FINT: t('tv.page.FINT', 'Team matches'),
  LIST: t('tv.page.LIST', 'Start list'),
  MEDL: t('tv.page.MEDL', 'Medal table'),
  RANK: t('tv.page.RANK', 'Final ranking'),
  RANKT: t('tv.page.RANKT', 'Final team ranking'),
})

/** A kind that only Ianseo knows has no other name than its code. */
export const pageLabel = (type: string, t: Translate) => (pageLabels(t) as Record<string, string>)[type] ?? type

export const kindLabels = (t: Translate) => ({
  text: t('tv.kind.text', 'Text'),
  image: t('tv.kind.image', 'Image'),
})

/** What a page shows, and what of it. */
export function pageSummary(page: PageEntry, t: Translate): { title: string; details: string[] } {
  if (page.kind !== 'page') {
    const title = kindLabels(t)[page.kind]
    // A name equal to the title is left out, so that it is not said twice.
    return { title, details: page.name === title ? [] : [page.name] }
  }
  // Parts that are not set become empty strings, which the filter drops: session 2, events A and B
  // and 0 rows give "Session 2" and "A, B".
  return {
    title: pageLabel(page.type, t),
    details: [
      page.session ? t('tv.session', { n: page.session }, 'Session {n}') : '',
      page.events.join(', '),
      page.rows ? t('tv.rowsShort', { n: page.rows }, '{n} {n|row|rows}') : '',
    ].filter(Boolean),
  }
}
