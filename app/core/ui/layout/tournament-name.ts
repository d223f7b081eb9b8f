import { isRecord, recordOf } from '../../records'

const HOLDERS = ['currentTournament', 'tournament', 'selectedTournament']
const NAMES = ['ToName', 'name', 'title', 'ToNameShort']

/** The name of the competition that a screen works on, wherever its view model keeps it. */
export function tournamentNameOf(vm: unknown): string {
  for (const holder of [recordOf(recordOf(vm).state), recordOf(vm)]) {
    for (const key of HOLDERS) {
      const held = recordOf(holder[key])
      const tournament = isRecord(held.tournament) ? held.tournament : held
      const name = NAMES.map((field) => tournament[field]).find(Boolean)
      if (name) return String(name)
    }
  }
  return ''
}
