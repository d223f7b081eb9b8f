/** How far an update of the web's server has come. */
export interface UpdateProgress {
  step: string
  /** Below 0 after a failure. */
  pct: number
  message: string
  ok: boolean
  /** When this was written, in seconds since 1970. */
  ts?: number
}

export const IDLE: UpdateProgress = { step: 'idle', pct: 0, message: '', ok: true }

/** The steps of an update, as other programs read them too. */
export const STEPS = {
  preparing: [5, 'Acquiring update lock...'],
  downloading: [20, 'Downloading update package...'],
  validating: [35, 'Validating package integrity...'],
  extracting: [45, 'Extracting update package...'],
  building: [55, 'Preparing the new version...'],
  applying: [75, 'Swapping in the new version...'],
  verifying: [92, 'Verifying the update...'],
  done: [100, 'Update applied successfully.'],
  error: [-1, 'Update failed or was interrupted.'],
} as const
export type UpdateStep = keyof typeof STEPS
