/*
 * Builds a downloadable CSV with two rows: translated column labels, and one example archer
 * beneath them. The division and class come from the lists passed in, with fixed codes as
 * fallback. The example's given name and sex follow the chosen class, so that the row agrees with
 * itself.
 */
import { csvOf } from '../../core/csv'
import type { ClassesRow, DivisionsRow } from '../../core/db/schema'
import { EXAMPLE } from '../../core/engine/registration-import/import-file'
import type { FileContent } from '../../core/files'
import type { Translator } from '../../core/i18n/i18n'

interface Categories {
  divisions?: readonly Pick<DivisionsRow, 'DivId'>[]
  classes?: readonly Pick<ClassesRow, 'ClId' | 'ClSex' | 'ClAthlete'>[]
}

/** A list to fill in, with an archer of the competition's own categories as an example. */
export function starterTemplate({ divisions = [], classes = [] }: Categories, { t }: Translator): FileContent {
  // The first class with `ClSex` 0 whose `ClAthlete` is not '0' wins. Without one, the first class
  // of the list serves; an empty list leaves this undefined, and the category column then shows
  // 'S1H'.
  const archerClass = classes.find(({ ClSex, ClAthlete }) => ClSex === 0 && ClAthlete !== '0') ?? classes[0]
  const isWoman = archerClass?.ClSex === 1
  // Label and example sit together in one pair, so that a column added or moved here stays aligned
  // in both rows of the file.
  const columns = [
    [t('registrations.import.template.licence', 'Licence'), EXAMPLE.licenseNumber],
    [t('registrations.import.template.session', 'Session'), '1'],
    [t('registrations.import.template.division', 'Division'), divisions[0]?.DivId ?? 'CL'],
    [t('registrations.import.template.category', 'Category'), archerClass?.ClId ?? 'S1H'],
    [t('registrations.import.template.target', 'Target'), ''],
    [t('registrations.import.template.indQual', 'Individual ranking'), '1'],
    [t('registrations.import.template.teamQual', 'Team ranking'), '1'],
    [t('registrations.import.template.indFinal', 'Individual finals'), '1'],
    [t('registrations.import.template.teamFinal', 'Team finals'), '1'],
    [t('registrations.import.template.mixedFinal', 'Mixed team finals'), '1'],
    [t('registrations.import.template.familyName', 'Family name'), EXAMPLE.familyName],
    [t('registrations.import.template.givenName', 'Given name'), isWoman ? 'Claire' : 'Luc'],
    [t('registrations.import.template.sex', 'Sex (M/F)'), isWoman ? 'F' : 'M'],
    [t('registrations.import.template.clubCode', 'Club code'), '0000000'],
    [t('registrations.import.template.club', 'Club'), 'Arc Club du Lac'],
    [t('registrations.import.template.birthDate', 'Birth date'), '1990-05-14'],
    [t('registrations.import.template.subClass', 'Sub-category'), ''],
  ] as const
  return {
    name: 'marwen-inscriptions.csv',
    type: 'text/csv;charset=utf-8',
    bytes: new TextEncoder().encode(csvOf([columns.map(([label]) => label), columns.map(([, example]) => example)])),
  }
}
