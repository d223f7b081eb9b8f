/*
 * Declares how the devices store is reached over the web: each entry bears the name of a store
 * method and gives its address, the right it needs, the fields it takes and a summary. Nothing
 * runs here; the entries are plain descriptions built with the helpers for operations and fields.
 * Request values are described under `takes`, and the store's methods get them as one object, as
 * in `toggleLock` with `tournamentId` and `key`. Entries that write results or settings also name
 * the lock bits that concern them. The finished set is exported through `onTheWebAlone`.
 */
import { isRecord } from '../../records'
import { LOCK_BITS } from '../locks/lock-bits'
import { get, onTheWebAlone, operationsOf, post, put } from '../operations/declare'
import { flag, kind, positive, text, texts, whole } from '../operations/fields'
import type { DevicesStore } from './devices.store'

/**
 * One right covers every entry below, reading as well as writing. Changing it here changes who may
 * do any of this; a stricter rule for a single operation needs its own value in that entry.
 */
const right = 'marwen.devices'
/**
 * Shared by the entries that answer with this message. `monitor` and `getTargetDetail` declare the
 * field themselves, without a message, so a change here does not reach them.
 */
const tournamentId = positive('Invalid tournamentId')
/**
 * For operations that need nothing but the competition. A field added here would appear in all of
 * them at once, so an operation with more to take spells out its own object and repeats
 * `tournamentId`.
 */
const takes = { tournamentId }
/**
 * Used for four separate fields of `saveCalcModes`, so each can have a different value, such as 0
 * for one and 2 for another.
 */
const mode = whole({ enum: [0, 1, 2], description: '0 after every import, 1 after a whole distance, 2 by hand' })

/**
 * Ends the descriptions of `choices` and `refused`, whose ids come from a status read earlier.
 * Devices may send again between that read and the decision, so a caller who gets this answer has
 * to read the status again and decide anew. The ids differ: `choices` names an archer within a
 * refusal, `refused` the refusal itself.
 */
const CHANGED = 'Where one was sent anew since, or its card has changed: 409 `CHANGED_MEANWHILE`'

/**
 * The store's type is given in a first call of its own, because TypeScript cannot take one type
 * argument and infer the rest in the same call. Renaming a store method means renaming its entry
 * too.
 */
const ofDevices = operationsOf<DevicesStore>()({
  monitor: get('/devices/monitor', {
    summary: 'Read what the devices of a competition are doing',
    right,
    aliases: ['GET /devices'],
    takes: { tournamentId: positive() },
  }),

  getTargetDetail: get('/devices/targets/:key', {
    summary: 'Read what the devices of one target are doing',
    right,
    takes: { tournamentId: positive() },
  }),

  refreshConfig: post('/devices/:deviceId/refresh', {
    namedInAddress: true,
    summary: 'Send a device its set-up again',
    right,
    takes,
    keys: [],
  }),
  toggleActive: post('/devices/:deviceId/toggle-active', {
    namedInAddress: true,
    summary: 'Switch a device on or off',
    right,
    takes,
  }),
  togglePersonal: post('/devices/:deviceId/toggle-personal', {
    namedInAddress: true,
    summary: 'Mark a device as an archer’s own, or no longer',
    right,
    takes,
  }),
  toggleLink: post('/devices/:deviceId/toggle-link', {
    namedInAddress: true,
    summary: 'Free a device for any competition',
    right,
    takes,
  }),

  assign: put('/devices/:deviceId/assign', {
    namedInAddress: true,
    summary: 'Put a device on a target, be it found by its code',
    right,
    keys: [],
    takes: {
      tournamentId,
      target: whole(),
      group: text({ description: 'A letter; without one, the device keeps its group' }),
      deviceCode: text({ description: 'That of the device that is meant, wherever it was' }),
    },
  }),

  listGroups: get('/devices/groups', { summary: 'List the groups of devices, with what they score', right, takes }),

  setGroupSequence: put('/devices/groups/#groupIndex/sequence', {
    namedInAddress: true,
    summary: 'Choose what a group of devices scores',
    right,
    keys: [],
    takes: { tournamentId, session: whole(), distance: whole() },
  }),

  setGroupGrouping: put('/devices/groups/#groupIndex/grouping', {
    namedInAddress: true,
    summary: 'Let a group of devices work as one, or not',
    right,
    keys: [],
    takes: { tournamentId, enabled: flag() },
  }),

  resendGroupConfig: post('/devices/groups/#groupIndex/resend', {
    namedInAddress: true,
    summary: 'Send a group of devices its set-up again',
    right,
    keys: [],
    takes,
  }),

  getProvisioning: get('/devices/provisioning', { summary: 'Read how devices find the server', right, takes }),

  saveProvisioning: post('/devices/provisioning', {
    namedInAddress: true,
    summary: 'Change how devices find the server, and what they ask for',
    right,
    keys: ['tournamentId'],
    takes: {
      tournamentId,
      serverUrl: text(),
      serverUrlPin: text(),
      forceQrCodeScanning: flag(),
      usePersonalDevices: flag(),
      setup: kind(
        { type: 'object', description: 'What the devices read from their set-up code; without it, that stays' },
        (given) => (isRecord(given) ? given : undefined),
      )(),
    },
  }),

  listLocks: get('/devices/locks', { summary: 'List the distances that take no scores from devices', right, takes }),

  toggleLock: post('/devices/locks/toggle', {
    namedInAddress: true,
    summary: 'Close a distance to devices, or open it',
    right,
    takes: { tournamentId, key: text('Missing lock key', { example: 'Q|1|2' }) },
  }),

  setAllLocks: post('/devices/locks/all', {
    namedInAddress: true,
    summary: 'Close all distances to devices, or open them',
    right,
    keys: ['tournamentId'],
    takes: { tournamentId, locked: flag() },
  }),

  importStatus: get('/devices/import-status', { summary: 'Tell what devices have sent', right, takes }),

  importNow: post('/devices/import-now', {
    namedInAddress: true,
    summary: 'Write what devices have sent onto the cards',
    right,
    locks: LOCK_BITS.qualification,
    keys: ['tournamentId'],
    takes: {
      tournamentId,
      choices: texts({
        description: `Writes only ends that wait for a decision: ids of \`archers\` in the status, each the one who gets an end. ${CHANGED}`,
      }),
    },
  }),

  discardPending: post('/devices/import-discard', {
    namedInAddress: true,
    summary: 'Delete what devices have sent and nobody has imported',
    right,
    takes: {
      tournamentId,
      pending: texts({ description: 'Those that are meant, of `pending` in the status; without it, all' }),
      refused: texts({
        description: `Drops only ends that wait for a decision, for good: ids of \`refused\` in the status. ${CHANGED}`,
      }),
    },
  }),

  recalcNow: post('/devices/recalc-now', {
    namedInAddress: true,
    summary: 'Rank the competition again',
    right,
    locks: LOCK_BITS.qualification,
    keys: ['tournamentId'],
    takes,
  }),

  saveCalcModes: put('/devices/calc-modes', {
    namedInAddress: true,
    summary: 'Choose when an import ranks the competition again',
    right,
    locks: LOCK_BITS.tournamentData,
    keys: ['tournamentId'],
    takes: { tournamentId, clDivInd: mode, clDivTeam: mode, finInd: mode, finTeam: mode },
  }),

  importOffline: post('/devices/offline-import', {
    namedInAddress: true,
    summary: 'Take the card that a device without a network shows as a code',
    right,
    locks: LOCK_BITS.qualification,
    keys: ['tournamentId', 'text'],
    takes: { tournamentId, text: text(), lastDevice: text() },
  }),
})

/** The scoring devices of Ianseo: where they are, what they may do, and what they have sent. */
export const deviceOperations = onTheWebAlone(ofDevices)
