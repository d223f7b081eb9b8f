import type { Translator } from '../../i18n/i18n'

/** Ianseo's statuses of an archer, with what each means for the desk. */
export const statusLabels = ({ t }: Translator): Record<number, string> => ({
  0: t('participants.status.0', 'Can shoot'),
  1: t('participants.status.1', 'Can shoot - allowed after the documents check'),
  5: t('participants.status.5', 'Status unknown on the day of the tournament'),
  6: t('participants.status.6', 'Withdrawn'),
  7: t('participants.status.7', 'Not accredited'),
  8: t('participants.status.8', 'Cannot shoot - documents incomplete'),
  9: t('participants.status.9', 'Cannot shoot'),
})
