/*
 * Puts together what a registration form needs for one archer: who he is, what he has entered, and
 * which classes, divisions, target faces and subclasses he may choose. Identity is settled first,
 * because sex and birth date decide the age classes, which in turn narrow the classes and then the
 * divisions and faces. Nothing is read or stored here; all facts come in with the argument.
 */
import { dayOf } from '../../days'
import type { LookUpEntriesRow } from '../../db/schema'
import type { OnlinePlace } from '../publication/online-places'
import {
  type CategoryRules,
  getAllowedAgeClasses,
  getAllowedClassesForAgeClass,
  getAllowedDivisionsForSelection,
  getAllowedTargetFaces,
} from './eligibility'
import type { ArcherRegistrationCard, RosterRow } from './registration'

interface Archer {
  archerCode: string
  entries: RosterRow[]
  licence?: LookUpEntriesRow
  rules: CategoryRules
  /** Those of the competition's rules. */
  subClasses: readonly { code: string; label: string }[]
  /** The competition's first day. */
  tournamentDate: string
  publicationOptOut: boolean
  namedOnline: OnlinePlace[]
}

/**
 * Texts use `||`, so an empty one in the entry gives way to the licence. Sex uses `??`, because 0
 * is a value and must be kept.
 */
function identityOf({ archerCode, entries: [entry], licence }: Archer): ArcherRegistrationCard['identity'] {
  // In order of preference: the first that yields a day is taken, and without any the birth date
  // is empty.
  const birthDates = [entry?.EnDob, entry?.EnCtrlCode, licence?.LueCtrlCode]
  return {
    archerCode,
    firstName: entry?.EnName || licence?.LueName || '',
    lastName: entry?.EnFirstName || licence?.LueFamilyName || '',
    sex: entry?.EnSex ?? licence?.LueSex ?? null,
    birthDate: birthDates.map((date) => dayOf(date ?? '')).find(Boolean) ?? '',
    clubCode: entry?.clubCode || licence?.LueCountry || '',
    clubName: entry?.clubName || licence?.LueCoDescr || '',
    clubShortName: entry?.clubShortName || licence?.LueCoShort || '',
  }
}

/** What is known of an archer, with the choices for his next registration. What stands in his entries comes first. */
export function archerCard(archer: Archer): ArcherRegistrationCard {
  const { entries, licence, rules, tournamentDate, publicationOptOut, namedOnline } = archer
  const { classes, divisions, targetFaces } = rules
  // Only the first entry supplies defaults; it is undefined for an archer without entries, hence
  // the `?.` below.
  const [entry] = entries
  const identity = identityOf(archer)
  const ageClasses = getAllowedAgeClasses(classes, identity.sex, identity.birthDate, tournamentDate)
  // The licence may name the class of another season, or of another federation.
  const ageClass =
    classes.find(({ ClId }) => ClId === entry?.EnAgeClass) ??
    ageClasses.find(({ ClId }) => ClId === licence?.LueClass) ??
    ageClasses[0]
  const allowed = getAllowedClassesForAgeClass(classes, ageClass)
  // A class already entered is kept even if it is not among the allowed ones, while the licence's
  // class must be.
  const classCode =
    entry?.EnClass || allowed.find(({ ClId }) => ClId === licence?.LueClass)?.ClId || allowed[0]?.ClId || ''
  const divisionCode = entry?.EnDivision || licence?.LueDivision || ''
  const subClass = entry?.EnSubClass || licence?.LueSubClass
  // A subclass the competition does not know is still offered, in front and with its code as
  // label: X with A and B known gives X, A, B.
  const isKnown = !subClass || archer.subClasses.some(({ code }) => code === subClass)
  return {
    identity,
    lookup: licence ?? {},
    entries,
    allowedOptions: {
      allClasses: classes,
      allDivisions: divisions,
      allTargetFaces: targetFaces,
      ageClasses,
      classes: allowed,
      divisions: getAllowedDivisionsForSelection(divisions, classes, ageClass?.ClId ?? '', classCode),
      targetFaces: getAllowedTargetFaces(targetFaces, divisionCode, classCode, entry?.EnTargetFace),
      subClasses: [...(isKnown ? [] : [{ code: subClass, label: subClass }]), ...archer.subClasses],
    },
    publicationOptOut,
    namedOnline,
  }
}
