import { licenceOf } from '../../core/engine/names'
import type { ParticipationFlag } from '../../core/engine/registrations/participation-columns'
import {
  expectedParticipationFlagsForShoot,
  type ParticipationFlags,
} from '../../core/engine/registrations/participation-flags'
import type { ArcherRegistrationCard, RegistrationChange } from '../../core/engine/registrations/registration'
import { isWithoutSession } from '../../core/engine/registrations/roster'
import { failureText } from '../../core/i18n/failures'
import { askTakenBack } from '../../core/ui/scores/taken-back'
import { type Category, categoryOf, firstCategory, settleCategory } from './categories'
import type { RegistrationsViewModel } from './registrations.vm'
import {
  archerName,
  archersOn,
  fieldOf,
  formatPlace,
  NO_PLACE,
  type Place,
  placeOf,
  type Registered,
  type Roster,
} from './roster'

/** What is typed for a session and not stored yet, and how its save goes. */
interface Draft {
  place?: Partial<Place>
  flags?: Partial<ParticipationFlags>
  problem?: string
  isSaving?: boolean
}

interface SaveOptions {
  label: string
  shownIn: Element
}

/** Places have three digits for their target. */
const MOST_TARGETS = 999

const CATEGORY_FIELDS = ['divisionCode', 'ageClassCode', 'classCode', 'subClassCode', 'targetFaceId'] as const
const isSameCategory = (one: Category, other: Category) => CATEGORY_FIELDS.every((name) => one[name] === other[name])

/** An archer at the desk: one category, and with it each session of the competition. */
export function createArcherViewModel(vm: RegistrationsViewModel, card: ArcherRegistrationCard) {
  const { i18n, saveService, toastService, tournamentId } = vm
  const { t } = i18n
  const { archerCode } = card.identity
  const nameOf = ({ firstName, lastName }: ArcherRegistrationCard['identity']) =>
    archerName({ EnFirstName: lastName, EnName: firstName }) || t('registrations.unknownArcher', 'Unknown archer')
  const drafts = new Map<number, Draft>()
  const state = {
    ...settleCategory(card, firstCategory(card)),
    publicationOptOut: card.publicationOptOut,
    /** One that is not stored yet. */
    status: undefined as number | undefined,
    /** Why the last change that belongs to no session was refused. */
    problem: '',
  }
  const opened = state.category
  /** Where refusals show. */
  let drawer: Element
  let draw = () => {}

  /** Whether the session of a registration was deleted. */
  const isLost = (entry: Registered) => isWithoutSession(vm.state.targets, entry)

  const draftOf = (session: number) => drafts.get(session) ?? {}
  const entries = () => vm.registrationsOf(archerCode)

  function changeDraft(session: number, change: Draft) {
    drafts.set(session, { ...draftOf(session), ...change })
    draw()
  }

  /** A first shoot of the category counts for everything; a further one must not count twice. */
  function flagsFor({ divisionCode, ageClassCode, classCode }: Category) {
    const earlier = entries().filter(
      (entry) =>
        !isLost(entry) &&
        entry.EnDivision === divisionCode &&
        entry.EnAgeClass === ageClassCode &&
        entry.EnClass === classCode,
    )
    return expectedParticipationFlagsForShoot(earlier.length + 1)
  }

  /** A session as the archer's card shows it. */
  function sessionOf(session: Roster[number]) {
    const entry = entries().find(({ QuSession }) => QuSession === session.session)
    const { place: typed, flags, problem, isSaving } = draftOf(session.session)
    const stored = entry ? placeOf(entry) : NO_PLACE
    const place = { ...stored, ...typed }
    const taken = archersOn(session, place.target)
    if (entry && taken.get(stored.letter)?.QuId === entry.QuId) taken.delete(stored.letter)
    return {
      session: session.session,
      name: session.name,
      entry,
      field: fieldOf(vm.state.targets.find(({ SesOrder }) => SesOrder === session.session)),
      stored,
      place,
      /** The others on the same target, by letter. */
      taken,
      flags: { ...(entry?.participationFlags ?? flagsFor(state.category)), ...flags },
      isMoved: place.target !== stored.target || place.letter !== stored.letter,
      isChanged: !!entry && !isSameCategory(categoryOf(entry), state.category),
      problem,
      isSaving,
    }
  }
  type ArcherSession = ReturnType<typeof sessionOf>

  const sessions = (): ArcherSession[] => vm.state.roster.filter(({ session }) => session).map(sessionOf)
  const sessionNamed = (session: number) => sessions().find((each) => each.session === session)!

  /** What is wrong with a typed place; nothing when it can be given. */
  function placeProblem({ place: { target, letter }, taken, field: { letters, first, last } }: ArcherSession) {
    if (target === 0) return ''
    if (!Number.isInteger(target) || target < first || target > (last || MOST_TARGETS)) {
      return last
        ? t('registrations.place.outside', { first, last }, 'This session has the targets {first} to {last}.')
        : t('registrations.place.noNumber', 'Write the number of a target.')
    }
    if (letters.every((letter) => taken.has(letter))) return t('registrations.place.full', 'This target is full.')
    if (!letters.includes(letter)) return t('registrations.place.noLetter', 'Choose a position on the target.')
    const other = taken.get(letter)
    if (!other) return ''
    const who = { place: formatPlace({ target, letter }), name: archerName(other) }
    return t('registrations.place.taken', who, '{place} is taken by {name}.')
  }

  /**
   * Sends changes of the archer, and shows what became of them. While nobody answers they wait, and the desk goes on
   * with the next archer.
   */
  async function send(
    work: (options: SaveOptions, takenBack: string[]) => Promise<unknown>,
    tell: (problem: string) => void,
  ) {
    const options = { label: nameOf(card.identity), shownIn: drawer }
    async function finish() {
      const asking = { i18n, toastService, shownIn: drawer }
      const problem = await askTakenBack(asking, (takenBack) => work(options, takenBack)).then(
        () => '',
        (error) => failureText(error, i18n),
      )
      // After a refusal, too: others may have changed what it was about.
      await vm.refreshArcher(archerCode)
      tell(problem)
      draw()
    }
    if (!(await saveService.isStored(finish()))) vm.tellWaiting()
  }

  // Nobody else can tell who that is.
  const identity = !card.lookup.LueCode && !card.entries.length ? card.identity : {}

  const saveRegistration = (change: Omit<RegistrationChange, 'tournamentId' | 'archerCode'>, options: SaveOptions) =>
    saveService.save(
      'registration',
      'upsertRegistration',
      [{ ...identity, tournamentId, archerCode, autoNormalizeParticipationFlags: false, ...change }],
      options,
    )

  async function readChoice() {
    const { publicationOptOut, namedOnline } = await vm.registrationService.getArcher(tournamentId, archerCode)
    Object.assign(state, { publicationOptOut })
    Object.assign(card, { namedOnline })
    draw()
  }

  return {
    i18n,
    card,
    get name() {
      return nameOf(card.identity)
    },
    state,
    entries,
    sessions,
    isLost: () => entries().some(isLost),

    drawer: () => drawer,
    /** Draws the archer with `listener` from now on, also after changes that others have made. */
    drawWith(element: Element, listener: () => void) {
      drawer = element
      draw = listener
      vm.onChange(element, listener)
    },

    /** Reads again who the archer is, which also decides what he may choose. */
    async reload() {
      Object.assign(card, await vm.registrationService.getArcher(tournamentId, archerCode))
      Object.assign(state, settleCategory(card, state.category))
      await vm.refreshArcher(archerCode)
      draw()
    },

    choose(change: Partial<Category>) {
      // Whoever changes the age class shoots in it, unless another class is chosen then.
      const own = change.ageClassCode && { classCode: change.ageClassCode }
      Object.assign(state, settleCategory(card, { ...state.category, ...own, ...change }))
      draw()
    },

    /** Takes up a target's number, with the first free place on it. */
    typeTarget(session: number, typed: string) {
      const target = Number(typed.trim())
      const { place, field } = sessionNamed(session)
      changeDraft(session, { place: { ...place, target }, problem: '' })
      const { taken } = sessionNamed(session)
      const isFree = (letter: string) => !taken.has(letter)
      const letter = place.letter && isFree(place.letter) ? place.letter : (field.letters.find(isFree) ?? '')
      changeDraft(session, { place: { target, letter: target ? letter : '' } })
    },

    chooseLetter(session: number, letter: string) {
      changeDraft(session, { place: { ...sessionNamed(session).place, letter }, problem: '' })
    },

    /** Whether a place or a category was chosen that no registration has taken over. */
    hasUnsaved() {
      const registered = sessions().filter(({ entry, isSaving }) => entry && !isSaving)
      return (
        registered.some(({ isMoved }) => isMoved) ||
        (!isSameCategory(state.category, opened) &&
          registered.length > 0 &&
          registered.every(({ isChanged }) => isChanged))
      )
    },

    /** Registers the archer in a session as the card shows it, or changes the registration that he has there. */
    async submit(session: number) {
      const shown = sessionNamed(session)
      const { entry, place, stored, flags, isMoved, isChanged } = shown
      if (entry && !isMoved && !isChanged) return
      const problem = isMoved && placeProblem(shown)
      if (problem) return changeDraft(session, { problem })
      const { category } = state
      changeDraft(session, { isSaving: true, problem: '' })

      const { target: targetNo, letter: targetLetter } = place
      const change = {
        session,
        ...(isMoved && { targetNo, targetLetter }),
        ...(entry
          ? {
              qualificationId: entry.QuId,
              ...(isChanged && category),
              was: {
                ...(isMoved && { targetNo: stored.target, targetLetter: stored.letter }),
                ...(isChanged && categoryOf(entry)),
              },
            }
          : { ...category, ...flags }),
      }
      await send(
        (options, takenBack) => saveRegistration({ ...change, takenBack }, options),
        (problem) => {
          if (problem) return changeDraft(session, { problem, isSaving: false })
          drafts.delete(session)
          // Whoever has no licence is known again by his name.
          if (!entry && !licenceOf(archerCode)) readChoice().catch(() => {})
        },
      )
    },

    /** Stores a flag of a registration at once; one of a session to come waits for it. */
    async setFlag(session: number, flag: ParticipationFlag, isSet: boolean) {
      const { entry } = sessionNamed(session)
      const flags = { ...draftOf(session).flags, [flag]: Number(isSet) }
      changeDraft(session, { flags, problem: '' })
      if (!entry) return
      const was = { [flag]: entry.participationFlags[flag] }
      await send(
        (options, takenBack) =>
          saveRegistration({ session, qualificationId: entry.QuId, [flag]: Number(isSet), was, takenBack }, options),
        (problem) => changeDraft(session, { flags: undefined, problem }),
      )
    },

    /** Says of all registrations whether the archer can shoot. */
    async setStatus(status: number) {
      const enIds = entries().map(({ QuId }) => QuId)
      state.status = status
      await send(
        (options, takenBack) =>
          saveService.save('participants', 'setStatus', [tournamentId, { enIds, status, takenBack }], options),
        (problem) => {
          Object.assign(state, { problem, status: undefined })
        },
      )
    },

    /** One choice for all of the archer's registrations. */
    async setPublicationOptOut(isOpposed: boolean) {
      state.publicationOptOut = isOpposed
      const choice = { publicationOptOut: isOpposed }
      await send(
        // No lock keeps that out: somebody may say so on the day itself.
        async (options) => {
          const answer = await saveService.save(
            'registration',
            'setPublicationOptOut',
            [tournamentId, archerCode, choice],
            options,
          )
          Object.assign(card, answer)
        },
        (problem) => {
          Object.assign(state, { problem, publicationOptOut: problem ? !isOpposed : isOpposed })
        },
      )
    },
  }
}
export type ArcherViewModel = ReturnType<typeof createArcherViewModel>
export type ArcherSession = ReturnType<ArcherViewModel['sessions']>[number]
