import type { RowValues } from '../../db/statements'
import { parseRecord, recordOf } from '../../records'
import { decodeModuleParam, encodeModuleParam } from '../settings/module-params'
import { type NewIds, renewedId } from './renewed-references'

type Ids = ReadonlyMap<number, number>

/** The parameter's name with the new id at its end; none for somebody who has not come along. */
function renewedName(name: string, ids: Ids) {
  const id = renewedId(ids, /\d+$/.exec(name)?.[0])
  return id ? { MpParameter: name.replace(/\d+$/, String(id)) } : null
}

/** The number of a team within its club follows the id. */
const renewedKey = (key: string, ids: Ids) => key.replace(/^\d+/, (id) => String(renewedId(ids, id)))

/** The desk knows somebody without a licence by his entry, as #512. */
const renewedPerson = (person: unknown, ids: Ids) =>
  typeof person === 'string' ? person.replace(/^#(\d+)$/, (_, id) => `#${renewedId(ids, id)}`) : person

function renewedDeskRecord(text: string, ids: Ids) {
  const isPerson = (name: string) => name === 'key' || name === 'person'
  return JSON.stringify(parseRecord(text), (name, value) => (isPerson(name) ? renewedPerson(value, ids) : value))
}

/** A league's legs are competitions of the other database: they are chosen anew. */
function withoutLegs(text: string) {
  const { stages, ...settings } = parseRecord(text)
  const legs = Array.isArray(stages) ? stages : []
  return JSON.stringify({
    ...settings,
    stages: legs.map(recordOf).map(({ order, label, enabled }) => ({ order, tournamentId: 0, label, enabled })),
    manualMappings: {},
  })
}

/** The module parameters that name people, clubs or competitions, and what becomes of each; nothing stays of a null. */
const PARAMETERS: readonly {
  module: string
  parameter: RegExp
  renew(value: string, ids: NewIds, parameter: string): RowValues | null
}[] = [
  {
    module: 'MarwenPrivacy',
    parameter: /^gdpr\.optout\./,
    renew: (_value, { entry }, parameter) => renewedName(parameter, entry),
  },
  {
    module: 'MarwenGreffe',
    parameter: /^p\.#/,
    renew: (_value, { entry }, parameter) => renewedName(parameter, entry),
  },
  {
    module: 'MarwenGreffe',
    parameter: /^(pay|inv)\.(?!seq$)/,
    renew: (value, { entry }) => ({ MpValue: renewedDeskRecord(value, entry) }),
  },
  {
    module: 'MarwenTeams',
    parameter: /^named$/,
    renew(value, { country }) {
      const clubs = Object.values(parseRecord(value)).map((id) => renewedId(country, id))
      return { MpValue: JSON.stringify(clubs.filter(Boolean)) }
    },
  },
  {
    module: 'MarwenFinals',
    parameter: /^finals\.order\./,
    renew(value, { entry }) {
      const places = Object.entries(recordOf(decodeModuleParam(value)))
      const renewed = places.map(([id, place]) => [renewedKey(id, entry), place])
      return { MpValue: encodeModuleParam(Object.fromEntries(renewed)) }
    },
  },
  {
    module: 'Marwen-RoundRobin',
    parameter: /^Order-/,
    renew(value, { country }) {
      const teams = Object.values(recordOf(decodeModuleParam(value)))
      return { MpValue: encodeModuleParam(teams.map((team) => renewedKey(String(team), country))) }
    },
  },
  {
    module: 'Marwen-RunArchery',
    parameter: /^Notes-/,
    renew(value, { entry, country }, parameter) {
      const notes = Object.entries(recordOf(decodeModuleParam(value)))
      const ids = parameter.startsWith('Notes-0-') ? entry : country
      return {
        MpValue: encodeModuleParam(Object.fromEntries(notes.map(([key, note]) => [renewedKey(key, ids), note]))),
      }
    },
  },
  { module: 'marwen', parameter: /^league\.settings$/, renew: (value) => ({ MpValue: withoutLegs(value) }) },
  { module: 'marwen', parameter: /^league\.mappings$/, renew: () => null },
]

/** A competition's module parameter with the new ids of all whom it names. */
export function renewParameter(row: RowValues, ids: NewIds): RowValues | null {
  const { MpModule, MpParameter, MpValue } = row
  const found = PARAMETERS.find(({ module, parameter }) => module === MpModule && parameter.test(String(MpParameter)))
  const renewed = found ? found.renew(String(MpValue), ids, String(MpParameter)) : {}
  return renewed && { ...row, ...renewed }
}
