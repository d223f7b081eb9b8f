/*
 * Lays out what is read aloud at the award ceremonies as an A4 portrait document. A ceremony
 * becomes one block, stacked in speaking order: heading, open ties, introduction, presenters,
 * places, then the special text, anthem and applause. The spoken texts go through one helper,
 * which decides on one language or two, so the page layout does not depend on that choice.
 */
import type { TournamentRow } from '../../../db/schema'
import type { CeremonyText, Spoken } from '../../../engine/awards/ceremony-script'
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import { type Block, type DocumentDescription, documentInfo, type TextStyle } from '../../description'
import { REPORT_STYLES } from '../report-frame'
import { openTieNotes } from './day-report'

interface Script {
  tournament: Pick<TournamentRow, 'ToName'>
  script: readonly CeremonyText[]
  /**
   * When this is false the first language is printed alone, and `swap` has no effect.
   */
  twoLanguages?: boolean
  /** Prints the second language first. */
  swap?: boolean
}

/** All ceremonies, each on a page of its own. */
export function buildAwardsScriptDocument(
  { tournament, script, twoLanguages = false, swap = false }: Script,
  t: Translate,
): DocumentDescription {
  const title = printTitles(t)['awards-script']

  function say(texts: Spoken | undefined, look: TextStyle = {}): Block[] {
    // An absent text yields no block, so callers can spread the result without a check of their
    // own.
    if (!texts) return []
    const write = (text: string): Block => ({ text, fontSize: 12, ...look })
    const margin: Block['margin'] = [0, 2, 0, 2]
    if (!twoLanguages) return [{ ...write(texts[0]), margin }]
    // The two languages stand side by side in columns. `toReversed` returns a copy, which leaves
    // the texts of the script in their own order.
    return [{ columns: (swap ? texts.toReversed() : texts).map(write), columnGap: 16, margin }]
  }

  function headingOf({ order, title, isBeforeFinals }: CeremonyText) {
    // An order of 0 gives no number; an order of 3 gives "3) Recurve".
    const heading = order ? `${order}) ${title}` : title
    return isBeforeFinals ? `${heading} – ${t('prints.awards.beforeFinals', 'after the qualification')}` : heading
  }

  const pageOf = (ceremony: CeremonyText, index: number): Block => ({
    ...(index > 0 && { pageBreak: 'before' }),
    stack: [
      {
        text: headingOf(ceremony),
        fontSize: 15,
        bold: true,
        margin: [0, 0, 0, 6],
      },
      ...openTieNotes(ceremony.openTies, t),
      ...say(ceremony.intro),
      ...ceremony.presenters.flatMap((presenter) => say(presenter, { italics: true })),
      ...(ceremony.empty
        ? [{ text: t('prints.awards.noResult', 'No result yet for this ceremony.'), italics: true } as Block]
        : []),
      ...ceremony.places.flatMap(({ medal, name, archers, representing }): Block[] => [
        { stack: say(medal, { bold: true }), margin: [0, 6, 0, 0] },
        { text: name, fontSize: 14, bold: true, alignment: 'center', margin: [0, 2, 0, 2] },
        ...(archers ? [{ text: archers, fontSize: 12, alignment: 'center', margin: [0, 0, 0, 2] } as Block] : []),
        ...say(representing),
      ]),
      ...say(ceremony.special, { italics: true }),
      ...say(ceremony.anthem, { bold: true }),
      ...say(ceremony.applause),
    ],
  })
  const empty = t('prints.awards.empty', 'No ceremony in the list: add them in Ceremonies.')
  return {
    info: documentInfo(title),
    pageSize: 'A4',
    pageOrientation: 'portrait',
    pageMargins: [36, 40, 36, 32],
    defaultStyle: { fontSize: 11 },
    styles: REPORT_STYLES,
    header: { text: `${tournament.ToName} · ${title}`, fontSize: 7, alignment: 'right', margin: [36, 16, 36, 0] },
    content: script.length ? script.map(pageOf) : [{ text: empty, style: 'sectionMeta' }],
  }
}
