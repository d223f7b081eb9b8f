import type { ModuleBridgeContext } from '../../../core/modules/bridge/module-bridge'
import { keptValue } from '../../../core/modules/module-kit'
import { recordOf } from '../../../core/records'

/** The competition whose checklist it is. */
export interface Competition {
  id: number
  name: string
}

const LAST_KEY = 'modules.assistant.competition.v1'

function readCompetition(stored: unknown): Competition | null {
  const { id, name } = recordOf(stored)
  return id ? { id: Number(id), name: String(name ?? '') } : null
}

/** The selected one. While the network is gone, it is that of the last visit. */
export async function findCompetition({ data, runtime }: ModuleBridgeContext): Promise<Competition | null> {
  const last = keptValue(LAST_KEY, readCompetition, runtime.storage)
  try {
    const tournament = await data.tournament.getCurrent()
    last.set(tournament ? { id: tournament.ToId, name: tournament.ToName } : null)
  } catch {
    // Its page reads once more, and says why that fails.
  }
  return last.get()
}
