/*
 * Translates between the settings as they are stored and the values that a form can hold, and
 * supplies the texts for both. fieldsOf goes from settings to fields; settingsFor goes back, one
 * field at a time, and adds whatever other setting depends on that field. The way back is not a
 * plain inverse: empty or out-of-range input comes out as a usable value, so a caller who wants to
 * show what is stored has to run fieldsOf again afterwards.
 */
import type { LogoSettings, Settings } from '../../core/engine/settings/settings'
import type { Translate } from '../../core/i18n/i18n'

/** The settings that a field holds as they are stored. */
const PLAIN = [
  ...(['organizerCode', 'organizerName', 'defaultCompetitionLocation', 'timezone', 'currency'] as const),
  ...(['scoreCardOrientation4', 'scoreCardStyle'] as const),
  ...(['targetDensity', 'distanceDirection', 'clubConstraint', 'letterOrder', 'inscriptionsAutoSync'] as const),
] as const

/** What the fields of the preferences hold: what they are stored as follows from that. */
export interface PreferenceFields extends Pick<Settings, (typeof PLAIN)[number] | 'paperType'> {
  /** A choice between two texts. */
  patrolGap: string
  /**
   * Null stands for a field without a number; settingsFor stores 15 for it.
   */
  inscriptionsAutoSyncIntervalMinutes: number | null
}
/**
 * The logos have a label and are saved like the rest, but they are no form fields: settingsFor and
 * fieldsOf do not know them.
 */
export type PreferenceName = keyof PreferenceFields | keyof LogoSettings

/**
 * An empty paperType falls back to pdfFormat, so the list still has a paper to show. The boolean
 * patrolGap becomes 'true' or 'false', the very values that preferenceChoices offers for it.
 */
export const fieldsOf = (settings: Settings): PreferenceFields => ({
  ...(Object.fromEntries(PLAIN.map((name) => [name, settings[name]])) as Pick<Settings, (typeof PLAIN)[number]>),
  paperType: settings.paperType || settings.pdfFormat,
  patrolGap: String(settings.patrolGap),
  inscriptionsAutoSyncIntervalMinutes: settings.inscriptionsAutoSyncIntervalMinutes,
})

/** How four score cards stand on a sheet, by the name under which documents know it. */
export const scoreCardLayoutOf = ({ scoreCardOrientation4, scoreCardStyle }: Partial<PreferenceFields>) =>
  `${scoreCardOrientation4 === 'landscape' ? '4x1' : '2x2'}-6-${scoreCardStyle === 'style2' ? 'RStyle' : 'IStyle'}`

/** The settings that follow from a field. */
export function settingsFor(name: keyof PreferenceFields, fields: PreferenceFields): Partial<Settings> {
  // Only fields whose stored form differs, or which carry a second setting along, need a case. A
  // new plain field goes into PLAIN and is handled by the default.
  switch (name) {
    case 'currency':
      // The empty string has to be replaced too, which ?? would let through.
      return { currency: fields.currency || 'EUR' }
    case 'paperType':
      // Both settings are written together, so that the fallback in fieldsOf and the chosen paper
      // cannot drift apart: 'A3' gives paperType 'A3' and pdfFormat 'A3'.
      return { paperType: fields.paperType, pdfFormat: fields.paperType }
    case 'scoreCardOrientation4':
    case 'scoreCardStyle':
      // The layout depends on both fields, whichever of them changed, so the other must be up to
      // date in the fields passed in. With 'landscape' already chosen, a change to 'style2' stores
      // '4x1-6-RStyle'.
      return { [name]: fields[name], scoreCardLayout: scoreCardLayoutOf(fields) }
    case 'patrolGap':
      // Back from text to boolean; any text other than 'true' counts as false.
      return { patrolGap: fields.patrolGap === 'true' }
    case 'inscriptionsAutoSyncIntervalMinutes': {
      // Here ?? is right, since only a missing number becomes 15. A 0 stays 0 at this step and is
      // raised to the minimum by the next one.
      const minutes = fields.inscriptionsAutoSyncIntervalMinutes ?? 15
      // Fractions are cut off before the lower limit applies: 2.7 becomes 2, 0.5 becomes 0 and
      // then 1, and -4 becomes 1. There is no upper limit.
      return { inscriptionsAutoSyncIntervalMinutes: Math.max(1, Math.trunc(minutes)) }
    }
    default:
      // The remaining fields are stored unchanged under their own name.
      return { [name]: fields[name] }
  }
}

/**
 * Builds the texts for all names and picks one, so that the keys stay written out in full and a
 * name without an entry shows up in strict type checking. The interval and the logos use text keys
 * that differ from their setting names.
 */
export const preferenceLabel = (name: PreferenceName, t: Translate): string =>
  ({
    organizerCode: t('settings.preferences.organizerCode', 'Organiser code'),
    organizerName: t('settings.preferences.organizerName', 'Organiser name'),
    defaultCompetitionLocation: t('settings.preferences.defaultCompetitionLocation', 'Default competition location'),
    timezone: t('settings.preferences.timezone', 'Timezone'),
    currency: t('settings.preferences.currency', 'Currency'),
    paperType: t('settings.preferences.paperType', 'Paper type'),
    scoreCardOrientation4: t('settings.preferences.scoreCardOrientation4', '4 archers print orientation'),
    scoreCardStyle: t('settings.preferences.scoreCardStyle', 'Scorecard style'),
    targetDensity: t('settings.preferences.targetDensity', 'Target density'),
    distanceDirection: t('settings.preferences.distanceDirection', 'Distance order'),
    clubConstraint: t('settings.preferences.clubConstraint', 'Club constraint'),
    letterOrder: t('settings.preferences.letterOrder', 'Order of the places'),
    patrolGap: t('settings.preferences.patrolGap', 'Field and 3D patrols'),
    inscriptionsAutoSync: t('settings.preferences.inscriptionsAutoSync', 'Sync automatically'),
    inscriptionsAutoSyncIntervalMinutes: t('settings.preferences.inscriptionsAutoSyncInterval', 'Interval (minutes)'),
    brandingLogoLeft: t('settings.preferences.brandingLeft', 'Left logo (organizer)'),
    brandingLogoRight: t('settings.preferences.brandingRight', 'Right logo (federation / region)'),
    brandingLogoBottom: t('settings.preferences.brandingBottom', 'Footer banner (partners)'),
  })[name]

/** What the lists offer. */
export const preferenceChoices = (t: Translate) => ({
  scoreCardOrientation4: [
    { value: 'portrait', label: t('settings.preferences.orientationPortrait', 'Portrait') },
    { value: 'landscape', label: t('settings.preferences.orientationLandscape', 'Landscape') },
  ],
  scoreCardStyle: [
    { value: 'style1', label: t('settings.preferences.scoreCardStyle1', 'Style 1') },
    { value: 'style2', label: t('settings.preferences.scoreCardStyle2', 'Style 2') },
  ],
  targetDensity: [
    { value: 'minimize', label: t('settings.preferences.targetDensity.minimize', 'Use minimum targets') },
    { value: 'maximize', label: t('settings.preferences.targetDensity.maximize', 'Spread across targets') },
  ],
  distanceDirection: [
    { value: 'ascending', label: t('settings.preferences.distanceDirection.ascending', 'Long distance first') },
    { value: 'descending', label: t('settings.preferences.distanceDirection.descending', 'Long distance last') },
  ],
  clubConstraint: [
    { value: 'strict', label: t('settings.preferences.clubConstraint.strict', 'Strict: max 2 per target') },
    { value: 'relaxed', label: t('settings.preferences.clubConstraint.relaxed', 'Relaxed') },
  ],
  letterOrder: [
    { value: 'abcd', label: t('settings.preferences.letterOrder.abcd', 'A, B, C, D (Ianseo ORIS draw)') },
    {
      value: 'acbd',
      label: t(
        'settings.preferences.letterOrder.acbd',
        'A, C, B, D: one archer in each wave first (Ianseo standard draw)',
      ),
    },
  ],
  patrolGap: [
    { value: 'false', label: t('settings.preferences.patrolGap.off', 'One patrol per target') },
    {
      value: 'true',
      label: t('settings.preferences.patrolGap.on', 'A free target between two patrols (Ianseo Field/3D draw)'),
    },
  ],
})
