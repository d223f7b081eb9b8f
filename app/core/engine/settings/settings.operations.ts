import type { Fields } from '../../records'
import { operationsOf, post } from '../operations/declare'
import { record, text, WAS, whole } from '../operations/fields'
import type { ParametersStore } from './settings.store'
import { SETTINGS_MODULE_NAME } from './settings-place'

/** Where parameters belong. */
export const SCOPE = {
  module: text({ default: SETTINGS_MODULE_NAME }),
  tournamentId: whole({ default: 0, description: "A competition's id, or 0 for the whole installation" }),
}

const VALUES = {
  description: 'By parameter; anything but a text, a number or a boolean is kept as JSON',
  additionalProperties: true,
}

/** The preferences of the installation, its competitions and its modules. */
export const settingsOperations = operationsOf<ParametersStore>()({
  saveParameters: post('/module-preferences', {
    summary: 'Store parameters of a module, all or none',
    // The settings know which of them are whose.
    right: 'anybody',
    keys: ['module', 'tournamentId'],
    // Logos are among them.
    megabytes: 10,
    takes: { ...SCOPE, values: record<Fields>(VALUES), was: record<{ values?: Fields }>(WAS) },
  }),
})
