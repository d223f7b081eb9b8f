import { isRecord } from '../records'
import { keepPreference, readPreference } from './shell-preferences'

function read<Draft>(name: string): Record<string, Draft> {
  try {
    const kept: unknown = JSON.parse(readPreference(name) || '{}')
    return isRecord(kept) ? (kept as Record<string, Draft>) : {}
  } catch {
    return {}
  }
}

function createDrafts<Draft>(name: string) {
  const drafts = read<Draft>(name)

  function set(key: string | number, draft: Draft | undefined) {
    const { [key]: _former, ...others } = read<Draft>(name)
    if (draft) drafts[key] = draft
    else delete drafts[key]
    // Another window may have kept something under other keys.
    keepPreference(name, JSON.stringify(draft ? { ...others, [key]: draft } : others))
  }

  return {
    keys: () => Object.keys(drafts),
    get: (key: string | number): Draft | undefined => drafts[key],
    /** Nothing in its place drops a draft. */
    set,
  }
}
export type KeptDrafts<Draft> = ReturnType<typeof createDrafts<Draft>>

const opened = new Map<string, KeptDrafts<never>>()

/**
 * What a user has typed of a competition and not saved, each thing under a key of its own. It waits for him wherever he
 * goes meanwhile, and outlives the page.
 */
export function keptDrafts<Draft>(kind: string, tournamentId: number, user: string): KeptDrafts<Draft> {
  const name = `${kind}.${tournamentId}.${user}`
  const drafts = (opened.get(name) as KeptDrafts<Draft> | undefined) ?? createDrafts<Draft>(name)
  opened.set(name, drafts as KeptDrafts<never>)
  return drafts
}
