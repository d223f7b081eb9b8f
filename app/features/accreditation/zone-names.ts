import type { Translate } from '../../core/i18n/i18n'

/** What zones are called until somebody names them: stored in French, and read in any language. */
const FIRST_NAMES: Readonly<Record<string, (t: Translate) => string>> = {
  Terrain: (t) => t('acc.zones.field', 'Field of play'),
  Échauffement: (t) => t('acc.zones.practice', 'Practice'),
  'Espace archers': (t) => t('acc.zones.archers', 'Archers’ area'),
  Officiels: (t) => t('acc.zones.officials', 'Officials'),
  Presse: (t) => t('acc.zones.press', 'Press'),
  Invités: (t) => t('acc.zones.guests', 'Guests'),
  Restauration: (t) => t('acc.zones.catering', 'Catering'),
  Parking: (t) => t('acc.zones.parking', 'Car park'),
}

export const zoneName = (name: string, t: Translate) => FIRST_NAMES[name]?.(t) ?? name
