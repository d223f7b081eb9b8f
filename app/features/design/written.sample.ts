/*
 * Lists how names, codes, places, days and times are written, using one made-up archer. Each row
 * pairs a translated label with the output of a shared helper and the name of that helper, so the
 * list shows what the helpers really return.
 */
import { archerName, categoryCode, categoryName, licenceOf, placeLabel, shortName } from '../../core/engine/names'
import type { I18n } from '../../core/i18n/i18n'
import { writeDay, writeTime } from '../../core/i18n/typed'
import { html } from '../../core/ui/html'

/**
 * EnFirstName holds the family name and EnName the given name, which is why shortName below gets
 * them in that order.
 */
const ARCHER = {
  EnId: 7,
  EnCode: '0612345K',
  EnFirstName: 'Lefèvre',
  EnName: 'Anne',
  EnDivision: 'CL',
  EnClass: 'S1F',
  QuTarget: 12,
  QuLetter: 'A',
}

/** Each thing that screens name again and again, as all of them write it, and what writes it so. */
export function writtenForms(i18n: I18n) {
  const { t } = i18n
  const locale = i18n.getLocale()
  // The long name is built from two descriptions, while categoryCode takes the archer itself.
  const category = categoryName(
    { DivDescription: t('design.sample.division', 'Recurve') },
    { ClDescription: t('design.sample.class', 'Senior 1 women') },
  )
  // The third item is a plain string, so renaming a helper means changing it here too.
  const forms: [what: string, text: string, written: string][] = [
    [t('design.written.archer', 'Archer'), archerName(ARCHER), 'archerName'],
    [t('design.written.narrow', 'Where it is narrow'), shortName(ARCHER.EnFirstName, ARCHER.EnName), 'shortName'],
    [t('design.written.licence', 'Licence'), licenceOf(ARCHER.EnCode), 'licenceOf'],
    [t('design.written.place', 'Place'), placeLabel(ARCHER), 'placeLabel'],
    [t('design.written.category', 'Category'), category, 'categoryName'],
    [t('design.written.narrow', 'Where it is narrow'), categoryCode(ARCHER), 'categoryCode'],
    [t('design.written.day', 'Day'), writeDay('2027-05-16', locale), 'writeDay'],
    [t('design.written.time', 'Time'), writeTime('14:30', locale), 'writeTime'],
  ]
  return html`
    <ul class="design-written">
      ${forms.map(([what, text, code]) => html`<li><span class="mw-muted">${what}</span><strong>${text}</strong><code>${code}</code></li>`)}
    </ul>`
}
