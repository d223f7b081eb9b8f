const NAME_KEYS = [
  'nom',
  'prenom',
  'lastName',
  'firstName',
  'clubNom',
  'clubNomCourt',
  'LueFamilyName',
  'LueName',
  'LueCoDescr',
  'LueCoShort',
  'EnName',
  'EnFirstName',
  'CoName',
  'CoShort',
]

/** A letter that begins a word, or follows the single letter of an elision: Jean-Pierre, O'Brien, but Prud'homme. */
const INITIAL = /(?<=^|[\s-]|(?<!\p{L})\p{L}['’])\p{L}/gu
const PARTICLE = /(?<=[\s-])(?:De|Du|Des|Le|La|Les|Van|Von|Der|Den|Da|Dos|Del|Della|Di)(?![^\s-])/g
const ELISION = /(?<![^\s-])[DL](?=['’]\p{L})/gu

const lower = (text: string) => text.toLowerCase()

export function isAllUpper(text: string) {
  const name = text.trim()
  return name !== '' && name === name.toUpperCase()
}

/** A name as it is written in French: DE LA FONTAINE becomes De la Fontaine. */
export const ucnameFr = (text: string) =>
  lower(text.trim())
    .replace(INITIAL, (letter) => letter.toUpperCase())
    .replace(PARTICLE, lower)
    .replace(ELISION, lower)

type NamedRow = Record<string, unknown>

/** Mends a name that is written in capitals throughout; any other spelling is its owner's choice. */
export function normalizeCase(row: NamedRow, key: string) {
  const name = row[key]
  if (typeof name === 'string' && isAllUpper(name)) row[key] = ucnameFr(name)
}

export function normalizeRow<Row extends object>(row: Row): Row {
  for (const key of NAME_KEYS) normalizeCase(row as NamedRow, key)
  return row
}
