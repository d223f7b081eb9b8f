import type { LedgerPerson } from '../../core/engine/greffe/ledger'
import type { DeskDocument, PaymentMethod } from '../../core/engine/greffe/records'
import { listedName, targetLabel } from '../../core/engine/names'
import type { Translate } from '../../core/i18n/i18n'

export const rankLabel = (t: Translate, n: number) =>
  n === 1 ? t('greffe.rank.first', '1st départ') : t('greffe.rank.nth', { n }, 'départ no. {n}')

export const methodLabels = (t: Translate): Record<PaymentMethod, string> => ({
  cash: t('greffe.method.cash', 'Cash'),
  card: t('greffe.method.card', 'Card'),
  cheque: t('greffe.method.cheque', 'Cheque'),
  transfer: t('greffe.method.transfer', 'Transfer'),
  other: t('greffe.method.other', 'Other'),
})

const knownDocuments = (t: Translate): Record<string, string> => ({
  licence: t('greffe.documents.licence', 'Licence'),
  medical: t('greffe.documents.medical', 'Medical certificate'),
})

export const documentLabel = ({ id, label }: DeskDocument, t: Translate) => label || knownDocuments(t)[id] || id

export const sessionLabel = (t: Translate, { order, name }: { order: number; name: string }) =>
  name || `${t('greffe.session', 'Départ')} ${order}`

/** As lists name an archer; his licence, where he has no name. */
export const personName = ({ lastName, firstName, code, key }: LedgerPerson) =>
  listedName(lastName, firstName) || code || key

/** The place of a start, from the number in which Ianseo writes it together with the session. */
export const placeOf = (targetNo: string) => targetLabel({ QuTarget: 0, QuLetter: '', QuTargetNo: targetNo })
