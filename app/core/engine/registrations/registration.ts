import type { EntriesRow, LookUpEntriesRow, QualificationsRow, SessionRow } from '../../db/schema'
import type { KnownBrackets } from '../operations/known-brackets'
import type { Change } from '../operations/seen'
import type { OnlinePlace } from '../publication/online-places'
import type { ClassRule, DivisionRule, FaceRule } from './eligibility'
import { entryDetails } from './entry-details'
import type { ParticipationFlags } from './participation-flags'

/** What is read of an entry and of its qualification, which has the entry's id. */
export const ENTRY_COLUMNS = [
  ...(['EnId', 'EnCode', 'EnFirstName', 'EnName', 'EnSex', 'EnDob', 'EnCtrlCode', 'EnIocCode'] as const),
  ...(['EnDivision', 'EnAgeClass', 'EnClass', 'EnSubClass', 'EnTargetFace', 'EnAthlete'] as const),
  ...(['EnCountry', 'EnCountry2', 'EnCountry3', 'EnClassified'] as const),
  ...(['EnIndClEvent', 'EnTeamClEvent', 'EnIndFEvent', 'EnTeamFEvent', 'EnTeamMixEvent'] as const),
  ...Object.values(entryDetails.columns),
]
export const PLACE_COLUMNS = ['QuSession', 'QuTarget', 'QuLetter', 'QuTargetNo'] as const
export const SCORE_COLUMNS = ['QuScore', 'QuHits', 'QuGold', 'QuXnine', 'QuClRank', 'QuIrmType'] as const

/** An archer in one session of a competition. Who shoots in several has a registration for each, of one `EnCode`. */
export type Registration = Pick<EntriesRow, (typeof ENTRY_COLUMNS)[number]> &
  Pick<QualificationsRow, (typeof PLACE_COLUMNS)[number] | (typeof SCORE_COLUMNS)[number]>

interface ClubNames {
  clubCode: string
  /** The full name. */
  clubName: string
  clubShortName: string
}

/** A registration as it is listed. */
export interface RosterRow extends Registration, ClubNames {
  QuId: number
  /** Empty without a face of its own. */
  targetFaceLabel: string
}

/** A session with its archers: first those without a place by their names, then the others by their places. */
export interface SessionRegistrations {
  session: number
  name: string
  archers: RosterRow[]
}

/** One archer of a competition, who may not be registered yet, with the choices that the rules leave. */
export interface ArcherRegistrationCard {
  identity: ClubNames & {
    archerCode: string
    /** The given name. */
    firstName: string
    /** The family name. */
    lastName: string
    /** 0 for a man and 1 for a woman; null where nobody knows. */
    sex: number | null
    /** A day, or nothing. */
    birthDate: string
  }
  /** The licence, or a record without fields. */
  lookup: Partial<LookUpEntriesRow>
  entries: RosterRow[]
  allowedOptions: {
    allClasses: readonly ClassRule[]
    allDivisions: readonly DivisionRule[]
    allTargetFaces: readonly FaceRule[]
    ageClasses: readonly ClassRule[]
    classes: readonly ClassRule[]
    divisions: readonly DivisionRule[]
    targetFaces: readonly FaceRule[]
    subClasses: { code: string; label: string }[]
  }
  /** Whether the archer opposes the publication of results. */
  publicationOptOut: boolean
  /** Where results that are online name him. */
  namedOnline: OnlinePlace[]
}

/** What somebody shoots: codes of the competition's rules. */
interface Category {
  divisionCode: string
  ageClassCode: string
  classCode: string
  subClassCode: string
  targetFaceId: number
}

/**
 * Somebody to register in a session, or a registration to change: who is registered there in the same category already
 * is changed, too. A change writes only what is given.
 */
export interface RegistrationInput extends Partial<Category & ParticipationFlags & ClubNames> {
  tournamentId: number
  session: number
  /** The registration to change. */
  qualificationId?: number
  archerCode: string
  /** Who it is counts for new registrations alone; what is left out comes from the archer's others, or the licence. */
  firstName?: string
  lastName?: string
  sex?: number | null
  birthDate?: string
  publicationOptOut?: boolean
  /** A place to take in the same step: where it is refused, nothing is written. 0 gives up the one that he has. */
  targetNo?: number
  targetLetter?: string
  /** Unless this is false, the archer's first shoot of the category gets all flags of participation. */
  autoNormalizeParticipationFlags?: boolean
}
export type RegistrationChange = Change<RegistrationInput> & KnownBrackets

/** A place on the field. Without a target, the archer gives up the one that he has. */
export interface Placement {
  QuSession: number
  QuTarget?: number
  QuLetter?: string
}
export interface PlacementChange extends Change<Placement> {
  /** Whoever stands there gives up the place; otherwise it is refused. */
  replaceExisting?: boolean
  /** Another name of `replaceExisting`. */
  forceReplace?: boolean
}

/** Other programs count on getting a refusal within an answer; screens get it as a failure. */
export type PlacementAnswer = { QuId: number; updated: true; error: null }[] | { error: string; message: string }

export type SessionPlaces = Pick<
  SessionRow,
  'SesOrder' | 'SesName' | 'SesTar4Session' | 'SesAth4Target' | 'SesFirstTarget'
>
