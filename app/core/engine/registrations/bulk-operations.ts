/**
 * Names the operations as literal types, so that a table can be keyed by them.
 */
export const OPERATIONS = [
  ...(['participation', 'move-session', 'shift-targets'] as const),
  ...(['clear-targets', 'targets-from-ranking', 'status'] as const),
]
