import { LOCAL_LOGIN } from '../engine/access/sign-in-state'
import { openedDatabase } from '../http/opened-database'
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

/** Moves what is kept under one name to another, where something newer may stand already. */
function handOver(from: string, to: string) {
  const left = read(from)
  if (!Object.keys(left).length) return
  keepPreference(to, JSON.stringify({ ...left, ...read(to) }))
  keepPreference(from, '')
  opened.delete(from)
  opened.delete(to)
}

/**
 * What a user has typed of a competition and not saved, each thing under a key of its own. It waits for him wherever he
 * goes meanwhile, and outlives the page. What was typed while nobody had to sign in belongs to who signs in next.
 */
export function keptDrafts<Draft>(kind: string, tournamentId: number, user: string): KeptDrafts<Draft> {
  // On another database, the same ids mean others.
  const nameFor = (login: string) =>
    [kind, tournamentId, login, openedDatabase()].filter((part) => part !== '').join('.')
  const name = nameFor(user)
  if (user !== LOCAL_LOGIN) handOver(nameFor(LOCAL_LOGIN), name)
  const drafts = (opened.get(name) as KeptDrafts<Draft> | undefined) ?? createDrafts<Draft>(name)
  opened.set(name, drafts as KeptDrafts<never>)
  return drafts
}
