import { folded } from '../../db/folded'

/** How lists name men, whose languages clubs mix: without accents, as `folded` gives them. */
const MEN = new Set(
  [
    '0 M H',
    'MAN MEN MALE MALES BOY BOYS MR',
    'HOMME HOMMES MASCULIN MASC GARCON GARCONS MONSIEUR MESSIEURS',
    'MANN MANNER MAENNER MANNLICH MAENNLICH HERR HERREN JUNGE JUNGEN',
    'HOMBRE HOMBRES MASCULINO VARON VARONES CABALLERO CABALLEROS',
    'UOMO UOMINI MASCHIO MASCHI MASCHILE',
    'MANNEN MANNELIJK HEER HEREN JONGEN JONGENS',
    'HOMEM HOMENS RAPAZ RAPAZES',
  ].flatMap((words) => words.split(' ')),
)

/** Whether a list names a man; whatever else stands there is a woman. */
export const isMan = (sex: string) => MEN.has(folded(sex).replace(/\.$/, ''))
