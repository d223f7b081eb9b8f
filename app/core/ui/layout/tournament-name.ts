type Fields = Record<string, unknown>

const HOLDERS = ['currentTournament', 'tournament', 'selectedTournament']
const NAMES = ['ToName', 'name', 'title', 'ToNameShort']

const fieldsOf = (value: unknown): Fields | null => (typeof value === 'object' ? (value as Fields | null) : null)

/** The name of the competition that a screen works on, wherever its view model keeps it. */
export function tournamentNameOf(vm: unknown): string {
  for (const holder of [fieldsOf(fieldsOf(vm)?.state), fieldsOf(vm)]) {
    for (const key of HOLDERS) {
      const held = fieldsOf(holder?.[key])
      const tournament = fieldsOf(held?.tournament) ?? held
      const name = NAMES.map((field) => tournament?.[field]).find(Boolean)
      if (name) return String(name)
    }
  }
  return ''
}
