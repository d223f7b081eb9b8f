/*
 * Builds, once when the module loads, the constant that GET /auth/acl-options answers with. Two
 * small helpers turn compact tables into the shape of that answer: one spreads a record of
 * sub-features into id and label pairs, the other hands rule tuples to writeFeatureRules. Feature
 * numbers and levels come from the access engine, so the catalogue cannot drift from those
 * constants. The route hands out this same object at each request, so code that changed it would
 * change it for later requests too.
 */
import {
  ACL_API,
  ACL_COMPETITION,
  ACL_ISK_SERVER,
  ACL_MODULES,
  ACL_NO_ACCESS,
  ACL_OUTPUT,
  ACL_PARTICIPANTS,
  ACL_QUALIFICATION,
  ACL_READ_ONLY,
  ACL_READ_WRITE,
  type AccessLevel,
  writeFeatureRules,
} from '../../../../core/engine/access/access-rules'

/**
 * The record keeps its written order, so the empty key comes first in the list. Keys that look
 * like whole numbers would jump to the front instead. For example { '': 'API global' } becomes [{
 * id: '', label: 'API global' }].
 */
const feature = (id: number, key: string, label: string, subfeatures: Record<string, string>) => ({
  id,
  key,
  label,
  subfeatures: Object.entries(subfeatures).map(([subId, subLabel]) => ({ id: subId, label: subLabel })),
})

/**
 * Every suggested profile gets the pattern '*'. A tuple such as [ACL_MODULES, 'marwen',
 * ACL_READ_WRITE] becomes { feature, subFeature, level } before writeFeatureRules sees it. Inside
 * the map, feature is the number from the tuple and hides the helper above. Both helpers are
 * constants and must stand before aclCatalogue, which calls them while the module loads.
 */
const profile = (id: string, label: string, rules: [feature: number, subFeature: string, level: AccessLevel][]) => ({
  id,
  label,
  pattern: '*',
  features: writeFeatureRules(rules.map(([feature, subFeature, level]) => ({ feature, subFeature, level }))),
})

/** What access rules can be written for, as the users screen offers it. The empty part is the whole feature. */
export const aclCatalogue = {
  levels: [
    { value: ACL_NO_ACCESS, label: 'No access' },
    { value: ACL_READ_ONLY, label: 'Read only' },
    { value: ACL_READ_WRITE, label: 'Read/write' },
  ],
  features: [
    feature(ACL_COMPETITION, 'AclCompetition', 'Competition', {
      '': 'Competition global',
      cData: 'Competition data',
      cSchedule: 'Schedule',
      cFinalReport: 'Final report',
      cExport: 'Exports',
    }),
    feature(ACL_PARTICIPANTS, 'AclParticipants', 'Participants', {
      '': 'Participants global',
      pEntries: 'Entries',
      pAdvancedEntries: 'Advanced entries',
      pTarget: 'Target assignment',
      pAdvancedTarget: 'Advanced target assignment',
    }),
    feature(ACL_QUALIFICATION, 'AclQualification', 'Qualification scores', { '': 'Qualification global' }),
    feature(ACL_OUTPUT, 'AclOutput', 'Prints and outputs', { '': 'Outputs global' }),
    feature(ACL_ISK_SERVER, 'AclISKServer', 'ISK server', {
      '': 'ISK server global',
      iskManagement: 'Device management',
      iskUser: 'Scoring user',
    }),
    feature(ACL_MODULES, 'AclModules', 'Modules', {
      '': 'Modules global',
      Authentication: 'Authentication module',
      marwen: 'Marwen module',
      'marwen.dashboard': 'Marwen dashboard',
      'marwen.tournaments': 'Marwen tournaments',
      'marwen.registrations': 'Marwen registrations',
      'marwen.field': 'Marwen field',
      'marwen.results': 'Marwen results',
      'marwen.devices': 'Marwen devices',
      'marwen.finals': 'Marwen finals',
      'marwen.zedazire': 'Marwen field ops',
      'marwen.live': 'Marwen live',
      'marwen.settings': 'Marwen settings',
      'marwen.users': 'Marwen users and ACL',
    }),
    feature(ACL_API, 'AclAPI', 'API', { '': 'API global' }),
  ],
  suggestedProfiles: [
    profile('competition-manager', 'Competition manager', [
      [ACL_COMPETITION, '', ACL_READ_WRITE],
      [ACL_PARTICIPANTS, '', ACL_READ_WRITE],
      [ACL_QUALIFICATION, '', ACL_READ_WRITE],
      [ACL_OUTPUT, '', ACL_READ_WRITE],
      [ACL_ISK_SERVER, '', ACL_READ_WRITE],
      [ACL_MODULES, 'marwen', ACL_READ_WRITE],
    ]),
    profile('scoring-crew', 'Scoring crew', [
      [ACL_PARTICIPANTS, 'pTarget', ACL_READ_ONLY],
      [ACL_QUALIFICATION, '', ACL_READ_WRITE],
      [ACL_OUTPUT, '', ACL_READ_ONLY],
      [ACL_ISK_SERVER, 'iskUser', ACL_READ_WRITE],
      [ACL_MODULES, 'marwen.results', ACL_READ_WRITE],
    ]),
    profile('read-only', 'Read only', [
      [ACL_COMPETITION, '', ACL_READ_ONLY],
      [ACL_PARTICIPANTS, '', ACL_READ_ONLY],
      [ACL_QUALIFICATION, '', ACL_READ_ONLY],
      [ACL_OUTPUT, '', ACL_READ_ONLY],
      [ACL_MODULES, 'marwen', ACL_READ_ONLY],
    ]),
  ],
}
