/*
 * Merges one person's edit of a role into what is stored now, module by module and action by
 * action, so that others' edits made meanwhile survive wherever this one changed nothing.
 */
import type { AccessLevel } from './access-rules'
import type { Area } from './areas'
import type { RoleSettings } from './rights.operations'

/** What somebody has changed of a role since he read `was`, over what stands there by now. */
export function changedSince(was: RoleSettings, changed: RoleSettings, stored: RoleSettings): RoleSettings {
  const levels = Object.entries(stored.modules).map(([name, level]) => {
    const own = changed.modules[name as Area]
    return [name, own === was.modules[name as Area] ? level : own]
  })
  const granted = (list: 'actions' | 'chiefActions') =>
    [...new Set([...stored[list], ...changed[list]])].filter((action) => {
      // With `was` [a], `changed` [] and `stored` [a, b], a goes and b stays.
      const isOwn = changed[list].includes(action) !== was[list].includes(action)
      return (isOwn ? changed : stored)[list].includes(action)
    })
  return {
    modules: Object.fromEntries(levels) as Record<Area, AccessLevel>,
    actions: granted('actions'),
    chiefActions: granted('chiefActions'),
  }
}
