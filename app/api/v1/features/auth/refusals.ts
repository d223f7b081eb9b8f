import { codedError } from '../../../../core/errors'

// Each route answers these two under codes of its own. The reason tells apart what one of them may stand for.

/** The request's own values are wrong. */
export const invalid = (message: string, reason?: string) => codedError('INVALID', message, { reason })

/** Things stand so that it cannot be done. */
export const refusal = (message: string, reason?: string) => codedError('REFUSED', message, { reason })
