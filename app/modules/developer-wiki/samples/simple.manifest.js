/**
 * Describes a module as data alone, without a view model or page of its own. Each action names a
 * service, a method and the payload for it, here session 1 for both. The `permission` of an action
 * is one of the two words that `access` ties to a level: `read` to `AclReadOnly`, `write` to
 * `AclReadWrite`.
 */
export default {
  sdkVersion: '1.2.0',
  id: 'score-check',
  type: 'simple',
  audience: 'organizer',
  name: 'Score check',
  version: '1.0.0',
  description: 'Reads the qualification scores, and writes them back',
  i18n: ['./i18n/en.json', './i18n/fr.json'],
  runtimeCompatibility: ['ianseo'],
  access: {
    acl: 'AclModules',
    subFeature: 'scoreCheck',
    read: 'AclReadOnly',
    write: 'AclReadWrite',
  },
  page: {
    titleKey: 'scoreCheck.title',
    descriptionKey: 'scoreCheck.description',
    actions: [
      {
        id: 'read-scores',
        labelKey: 'scoreCheck.read',
        permission: 'read',
        handler: {
          service: 'scores',
          method: 'readQualificationScores',
          payload: { session: 1 },
        },
      },
      {
        id: 'write-scores',
        labelKey: 'scoreCheck.write',
        permission: 'write',
        handler: {
          service: 'scores',
          method: 'writeQualificationScores',
          payload: { session: 1 },
        },
      },
    ],
  },
}
