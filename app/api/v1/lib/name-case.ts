import type { Fields } from '../../../core/records'

const PARTICLES = /(?<=[\s-])(?:De|Du|Des|Le|La|Les|Van|Von|Der|Den|Da|Dos|Del|Della|Di)(?=[\s-]|$)/g

/** A name as French texts write it: capitals at the start of its words, but for particles and elided articles. */
export const ucnameFr = (name: string) =>
  name
    .trim()
    .toLowerCase()
    .replace(/(^|[\s'’-])(\p{L})/gu, (_, before, letter) => before + letter.toUpperCase())
    .replace(PARTICLES, (particle) => particle.toLowerCase())
    .replace(/(?<=^|[\s-])[DL](?=['’]\p{L})/gu, (letter) => letter.toLowerCase())

const isAllUpper = (text: string) => text.trim() !== '' && text === text.toUpperCase()

/** The columns that hold names of people and clubs, which federations write in capitals. */
const NAMES = [
  ...['nom', 'prenom', 'lastName', 'firstName', 'clubNom', 'clubNomCourt', 'LueFamilyName', 'LueName'],
  ...['LueCoDescr', 'LueCoShort', 'EnName', 'EnFirstName', 'CoName', 'CoShort'],
]

/** The row with names in capitals written as texts write them. */
export const normalizeRow = <Row extends object>(row: Row): Row => ({
  ...row,
  ...Object.fromEntries(
    Object.entries(row as Fields).flatMap(([column, value]) =>
      NAMES.includes(column) && typeof value === 'string' && isAllUpper(value) ? [[column, ucnameFr(value)]] : [],
    ),
  ),
})
