interface ScorekeeperAddress {
  serverUrl: string
  tourCode: string
  pin?: string
  /** Whether the device takes no other way to the target than its code. */
  force?: boolean
  session?: number
  distance?: number
  target?: number | string
  stage?: string
}

/**
 * The text of the code by which Ianseo's scorekeeper devices open a target. They compare it with what Ianseo prints, so
 * it is the same to the byte.
 */
export function scorekeeperQrPayload({
  serverUrl,
  tourCode,
  pin = '',
  force = false,
  session = 0,
  distance = 0,
  target = '',
  stage = 'Q',
}: ScorekeeperAddress): string {
  const place = {
    ...(session && { s: String(session) }),
    ...(distance && { d: String(distance) }),
    ...(target !== '' && { t: String(target).padStart(4, '0') }),
    ...(stage && { st: stage }),
  } as { s?: string; d?: string; t?: string; st?: string }
  const { s = 0, d = 0, t = 0, st = 0 } = place
  const address = {
    u: `${serverUrl.replace(/\/+$/, '')}/`,
    c: pin ? `${tourCode}|${pin}` : tourCode,
    ...place,
    ...(force && { enforceQR: [st, d, s, t].join('.') }),
  }
  return JSON.stringify(address).replaceAll('/', '\\/')
}
