/*
 * Reads, before a linked change to the first division, what that change will replace, each in the
 * shape of its operation's `was`.
 */
import type { LinkedChanges } from '../linked/linked-changes'
import { fieldsNamedIn } from '../operations/changed-fields'
import { createDivision1Store, placedClubs } from './division-1.store'

export const division1Changes = {
  saveSettings: {
    was: async (db, tournamentId, sent) =>
      fieldsNamedIn({ ...sent }, { ...(await createDivision1Store(db).config(tournamentId)) }),
  },
  assignTeams: {
    was: async (db, tournamentId, { event }) => ({
      places: placedClubs(await createDivision1Store(db).config(tournamentId), event),
    }),
  },
  assignTeam: {
    async was(db, tournamentId, { event, pos }) {
      const { events } = await createDivision1Store(db).config(tournamentId)
      // An unknown event, an unknown place and a free place all give an empty code.
      return { club: events.find(({ code }) => code === event)?.teams.find((team) => team.pos === pos)?.code ?? '' }
    },
  },
  saveDay: {
    async was(db, tournamentId, { day }) {
      const { days } = await createDivision1Store(db).config(tournamentId)
      // Days count from 1 and the list from 0, so `day` must be one that exists. Its number is
      // dropped because `was` does not carry it.
      const { day: _number, ...stored } = days[day - 1]!
      return stored
    },
  },
} satisfies LinkedChanges<'fftaD1'>
