interface TimeStyle {
  decimals?: number
  /** Marks positive times, too, as what is added to another one. */
  sign?: boolean
}

/** Seconds as race times are written: "6:22.1" or "1:02:03.0", and nothing for 0. */
export function formatTime(seconds: number, { decimals = 1, sign = false }: TimeStyle = {}): string {
  if (!seconds || !Number.isFinite(seconds)) return ''
  const units = 10 ** decimals
  const rounded = Math.round(Math.abs(seconds) * units)
  const minutes = Math.floor(rounded / (60 * units))
  const rest = ((rounded % (60 * units)) / units).toFixed(decimals).padStart(decimals ? decimals + 3 : 2, '0')
  const hours = Math.floor(minutes / 60)
  const clock = hours ? `${hours}:${String(minutes % 60).padStart(2, '0')}` : String(minutes)
  return `${seconds < 0 ? '-' : sign ? '+' : ''}${clock}:${rest}`
}
