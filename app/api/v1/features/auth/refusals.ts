import { codedError } from '../../../../core/errors'

// Each route answers these two under codes of its own.

/** The request's own values are wrong. */
export const invalid = (message: string) => codedError('INVALID', message)

/** Things stand so that it cannot be done. */
export const refusal = (message: string) => codedError('REFUSED', message)
