/*
 * Holds the sentences of the announcer by language and puts values into them. `withDefaultTexts`
 * combines the stored texts of a competition with the defaults of its two languages, and
 * `defaultTexts` lays the table of a language over the English one, so that a gap is filled in
 * English. The caller runs `fillText` on the combined text, so a stored text can use the same
 * marks as a default one. Nothing here keeps state or changes its input.
 */
import type { AwardsConfig, TextKey, TwoTexts } from './ceremonies'
import { TEXT_KEYS } from './ceremonies'

// What announcers say where nobody has written anything else. $a stands for the event, the presenter or the club.

type Texts = Record<TextKey, string>

/**
 * The type demands a text for each key, which makes this table the one that the others can fall
 * back on: a new key needs its sentence here before the code compiles. The anthem has no mark for
 * a value. `textOf` in the ceremony script appends a space and the country to it, so in each
 * language the sentence must end where the name of a country can follow.
 */
const EN: Texts = {
  intro: 'Ladies and Gentlemen the Victory Ceremony for the {$a}',
  award1: 'Medals will be presented by $a',
  award2: 'Gifts will be presented by $a',
  special: 'The Special Prize will now be presented to our Champion by {$a}',
  med1: 'Gold Medal',
  med2: 'Silver Medal',
  med3: 'Bronze medal',
  med4: '4th place',
  representing: 'representing $a',
  representingTeam: 'representing $a',
  anthem: 'Ladies and Gentlemen, for those who can, please stand for the National Anthem of',
  applause: 'Ladies and Gentlemen, please give a warm round of applause to our Athlete(s)',
}

/**
 * The keys must be two small letters, because `defaultTexts` cuts a language to its first two
 * characters and lowers them: "pt-BR" finds `pt`, while an entry named "pt-BR" would not be found.
 * A table may leave out keys, and a language without a table spreads as nothing, so all its texts
 * are English.
 */
const DEFAULT_TEXTS: Readonly<Record<string, Partial<Texts>>> = {
  en: EN,
  fr: {
    intro: 'Mesdames et Messieurs, la cérémonie protocolaire pour la catégorie {$a}',
    award1: 'Les médailles seront remises par $a',
    award2: 'Les cadeaux seront remis par $a',
    special: 'Le Prix Spécial sera remis à notre Champion par {$a}',
    med1: "Médaille d'Or",
    med2: "Médaille d'Argent",
    med3: 'Médaille de Bronze',
    med4: '4ème place',
    representing: 'représentant $a',
    representingTeam: 'représentant $a',
    anthem: "Mesdames et Messieurs, veuillez vous lever si vous le pouvez, pour l'Hymne National de",
    applause: 'Mesdames et Messieurs, veuillez applaudir chaleureusement nos athlètes',
  },
  de: {
    intro: 'Meine Damen und Herren, wir kommen zur Siegerehrung: {$a}',
    award1: 'Die Medaillen überreicht $a',
    award2: 'Die Geschenke überreicht $a',
    special: 'Den Sonderpreis überreicht unserem Sieger {$a}',
    med1: 'Goldmedaille',
    med2: 'Silbermedaille',
    med3: 'Bronzemedaille',
    med4: '4. Platz',
    representing: 'für $a',
    representingTeam: 'für $a',
    anthem: 'Meine Damen und Herren, bitte erheben Sie sich, wenn Sie können, zur Nationalhymne von',
    applause: 'Meine Damen und Herren, einen kräftigen Applaus für unsere Sportler',
  },
  es: {
    intro: 'Señoras y señores, ceremonia de entrega de medallas de la categoría {$a}',
    award1: 'Entrega las medallas $a',
    award2: 'Entrega los obsequios $a',
    special: 'Entrega el premio especial a nuestro campeón {$a}',
    med1: 'Medalla de oro',
    med2: 'Medalla de plata',
    med3: 'Medalla de bronce',
    med4: '4.º puesto',
    representing: 'en representación de $a',
    representingTeam: 'en representación de $a',
    anthem: 'Señoras y señores, quienes puedan, pónganse en pie para escuchar el himno nacional de',
    applause: 'Señoras y señores, un fuerte aplauso para nuestros deportistas',
  },
  it: {
    intro: 'Signore e signori, la cerimonia di premiazione per la categoria {$a}',
    award1: 'Le medaglie saranno consegnate da $a',
    award2: 'I doni saranno consegnati da $a',
    special: 'Il premio speciale sarà consegnato al nostro campione da {$a}',
    med1: "Medaglia d'oro",
    med2: "Medaglia d'argento",
    med3: 'Medaglia di bronzo',
    med4: '4º posto',
    representing: 'in rappresentanza di $a',
    representingTeam: 'in rappresentanza di $a',
    anthem: "Signore e signori, chi può si alzi in piedi per l'inno nazionale di",
    applause: 'Signore e signori, un caloroso applauso ai nostri atleti',
  },
  nl: {
    intro: 'Dames en heren, de huldiging in de categorie {$a}',
    award1: 'De medailles worden uitgereikt door $a',
    award2: 'De geschenken worden uitgereikt door $a',
    special: 'De speciale prijs wordt aan onze kampioen uitgereikt door {$a}',
    med1: 'Gouden medaille',
    med2: 'Zilveren medaille',
    med3: 'Bronzen medaille',
    med4: '4e plaats',
    representing: 'namens $a',
    anthem: 'Dames en heren, wie kan, gaat staan voor het volkslied van',
    applause: 'Dames en heren, een warm applaus voor onze sporters',
  },
  pt: {
    intro: 'Senhoras e senhores, a cerimónia de entrega de medalhas da categoria {$a}',
    award1: 'As medalhas são entregues por $a',
    award2: 'As lembranças são entregues por $a',
    special: 'O prémio especial é entregue ao nosso campeão por {$a}',
    med1: 'Medalha de ouro',
    med2: 'Medalha de prata',
    med3: 'Medalha de bronze',
    med4: '4.º lugar',
    representing: 'em representação de $a',
    representingTeam: 'em representação de $a',
    anthem: 'Senhoras e senhores, quem puder, levante-se para o hino nacional de',
    applause: 'Senhoras e senhores, um forte aplauso para os nossos atletas',
  },
}

/** The texts of a language; those that it lacks are English. */
export const defaultTexts = (language = 'en'): Texts => ({
  ...EN,
  ...DEFAULT_TEXTS[language.slice(0, 2).toLowerCase()],
})

/**
 * Unlike in the config, no text is null here any more, so each can go to `fillText` without a
 * check.
 */
type Filled = Record<TextKey, TwoTexts>

/** The texts as they are read: those that were never written follow the language. */
export function withDefaultTexts({ texts, languages }: Pick<AwardsConfig, 'texts' | 'languages'>): Filled {
  // `||` treats an empty language as not chosen, and gives French for the first and English for
  // the second. The texts below use `??` instead, because an empty text was written on purpose and
  // has to stay. With the languages "de" and "" and an intro of { 1: '', 2: null }, the first
  // intro stays empty and the second is the English one.
  const [first, second] = [defaultTexts(languages.first || 'fr'), defaultTexts(languages.second || 'en')]
  return Object.fromEntries(
    TEXT_KEYS.map((key) => [key, { 1: texts[key][1] ?? first[key], 2: texts[key][2] ?? second[key] }]),
  ) as Filled
}

/** Puts a value in the places that a text has for it. */
export const fillText = (text: string, value: string): string => text.replace(/\{\$a\}|\$a(?!\[)/g, () => value)
