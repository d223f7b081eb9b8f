/** What every import reports on, whether the file has rows for it or not. */
export const REPORTED = [
  'BackNumber',
  'Classes',
  'ClassWaEquivalents',
  'Divisions',
  'SubClass',
  'TargetGroups',
  'DistanceInformation',
  'TargetFaces',
  'TournamentDistances',
  'Session',
  'Scheduler',
  'AvailableTarget',
  'EventClass',
  'Events',
  'RoundRobinGrids',
  'RoundRobinGroup',
  'RoundRobinLevel',
  'ModulesParameters',
  'IdCards',
  'IdCardElements',
  'ACL',
  'AclDetails',
  'Awards',
  'FinWarmup',
  'FinOdfTiming',
  'FinSchedule',
  'TVRules',
  'TVContents',
  'TVParams',
  'TVSequence',
  'Countries',
  'TournamentInvolved',
  'Entries',
  'AccEntries',
  'Qualifications',
  'Individuals',
  'Finals',
  'Teams',
  'TeamComponent',
  'TeamFinals',
]

/**
 * Further tables whose archers, clubs and officials are known. Rows of all others would name strangers, since everybody
 * gets a new id.
 */
const FURTHER = [
  'AccColors',
  'AccPrice',
  'Eliminations',
  'ExtraData',
  'FinalReportA',
  'Flags',
  'GateLog',
  'Images',
  'IskData',
  'MwDeviceEnds',
  'MwGates',
  'Photos',
  'QuTieBreakExtra',
  'RecAreas',
  'RecBroken',
  'RecTournament',
  'RoundRobinMatches',
  'RoundRobinParticipants',
  'RunArchery',
  'RunArcheryParticipants',
  'RunArcheryRank',
  'TeamFinComponent',
  'TeamFinComponentLog',
  'TourRecords',
]

/** Everybody else's rows name them. */
const PEOPLE = ['TargetFaces', 'Countries', 'TournamentInvolved', 'Entries']

/** The tables whose rows an import takes over, in the order in which it writes them. */
export const IMPORTED = [...new Set([...PEOPLE, ...REPORTED, ...FURTHER])]
