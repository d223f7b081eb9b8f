/** A failure that callers tell apart by `code`; `status` is the answer's status on the web. */
interface CodedError extends Error {
  code: string
  status?: number
  /** Tells apart failures that share a code. */
  reason?: string
  lockBit?: number
  /** What stands there by now, where a change was made from other values. */
  stored?: object
}

/** Further fields travel in the web answer behind `code` and `message`. */
export function codedError(code: string, message: string, fields: Record<string, unknown> = {}): CodedError {
  return Object.assign(new Error(message), fields, { code })
}

// Where the text for the code would say too little, people read that for the reason.
export const notFound = (message: string, reason?: string) =>
  codedError('NOT_FOUND', message, { status: 404, ...(reason && { reason }) })
export const badRequest = (message: string, reason?: string) =>
  codedError('BAD_REQUEST', message, { status: 400, ...(reason && { reason }) })

export const isCoded = (error: unknown, code?: string): error is CodedError =>
  error instanceof Error && 'code' in error && (code === undefined || error.code === code)

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))
