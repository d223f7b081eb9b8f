/*
 * Holds the state and actions behind the accreditation page: card models, categories, photos,
 * printing and gate scans. Stored data comes from `followCompetition`, while the choices of the
 * user sit in the shared, mutable `place`, so actions change `place` and call `draw`. Card and
 * category writes are awaited directly; photos and print marks go through `saveService`, where
 * they can wait. Printing leaves its result in `place.printed`, which `markPrinted` needs
 * afterwards.
 */
import { localSqlDateTime } from '../../core/db/date-time'
import { badgeOperations } from '../../core/engine/badges/badges.operations'
import type { AccreditationState } from '../../core/engine/badges/badges.store'
import { type CardType, cleanOptions, DEFAULT_OPTIONS } from '../../core/engine/badges/card-options'
import type { CardModel } from '../../core/engine/badges/cards.store'
import type { DrawingContext } from '../../core/engine/badges/drawing'
import type { ScanResult } from '../../core/engine/badges/gate.store'
import { filterPeople, type Person, type Shown, shownOn } from '../../core/engine/badges/people'
import { planPrintRun } from '../../core/engine/badges/print-run'
import { templatesFor } from '../../core/engine/badges/templates'
import { isCoded } from '../../core/errors'
import { failureText } from '../../core/i18n/failures'
import { inTime } from '../../core/in-time'
import { joinFields, recordOf } from '../../core/records'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'
import { createPictures } from './pictures'
import { changeOf, type Editor, editorOf, placeOf, type Tab, writeAddress } from './place'
import { nameOf } from './texts'
import { startsOf, UNSAVED, withMarks, withPhoto } from './unsaved-people'
import { createZoneDrafts } from './zone-drafts'

/** Whoever stands at a gate does not wait longer. */
const PATIENCE_MILLISECONDS = 8_000
/** As many photos as one answer brings for the printer. */
const PHOTOS_TOGETHER = 40

/** A short buzz for whoever may pass, two longer ones for all others. */
const BUZZ = { granted: 60, refused: [80, 60, 80] }

/** What the gate says of the badge that was scanned last. */
export type Verdict =
  | { state: 'waiting' }
  | { state: 'checking' }
  | { state: 'failed'; reason: string }
  | { state: 'known'; result: ScanResult }

/** Stands in for the first person of a competition in which nobody is registered yet. */
const SAMPLE: Person = {
  id: 0,
  code: '123456A',
  familyName: 'Martin',
  givenName: 'Camille',
  club: 'Arc Club',
  clubCode: '',
  division: 'CL',
  klass: 'S1F',
  category: 'CLS1F',
  categoryLabel: 'Recurve - Senior 1',
  isAthlete: true,
  color: '1F4E9E',
  areas: [true, true, true],
  star: false,
  session: 1,
  target: '12A',
  printed: '',
  bibPrinted: '',
  hasPhoto: false,
  photoTime: '',
  retake: false,
  photo: '',
}

/**
 * Gives null where `followCompetition` finds no competition, so a caller must check before using
 * it.
 */
export async function createAccreditationViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const printsService = locator.get('printsService')
  const service = locator.get('repositoryFactory').create('badges')
  // The four reads run side by side, and one that fails makes the whole read fail.
  async function readAll(tournamentId: number) {
    const [tournament, badges, people, gate] = await Promise.all([
      tournamentService.getTournamentById(tournamentId),
      service.state(tournamentId),
      service.people(tournamentId),
      service.gateSituation(tournamentId),
    ])
    return { tournament, badges, people, gate }
  }
  const competition = await followCompetition(locator, readAll, {
    // A gate has no need of everybody.
    readAgain: async (tournamentId) => {
      // While the gate tab is open, people and tournament are left out of the refresh and may grow
      // old in `state`. `open` makes up for this when the gate is left.
      if (placeOf(tournamentId).tab !== 'gate') return readAll(tournamentId)
      const [badges, gate] = await Promise.all([service.state(tournamentId), service.gateSituation(tournamentId)])
      return { badges, gate }
    },
    unsaved: {
      badges: {
        // Each handler takes the arguments of a write that is not stored yet and returns the
        // people as they look with it, so the page can show a photo or a print mark ahead of the
        // answer.
        setPhoto: ({ people }, _id, enId) => ({ people: withPhoto(people, enId) }),
        markPrinted: ({ people }, _id, { ids = [], type }) => ({ people: withMarks(people, ids, type) }),
      },
    },
  })
  if (!competition) return null
  const { i18n, state, tournamentId, toastService, saveService, show, draw, refreshPart } = competition
  const { t } = i18n
  const place = placeOf(tournamentId)
  const readGate = () => refreshPart(async () => ({ gate: await service.gateSituation(tournamentId) }))

  // Badges are passed as a function because `state.badges` is replaced by later reads; a plain
  // value would tie the drafts to the first one.
  const drafts = createZoneDrafts(place, () => state.badges, draw, t)
  const pictures = createPictures((ids) => service.people(tournamentId, { photos: true, ids }))

  const tellFailure = (error: unknown) =>
    toastService.error(
      isCoded(error, 'CHANGED_MEANWHILE')
        ? t('acc.changedMeanwhile', 'Somebody else has changed this in the meantime. Save again to replace it.')
        : failureText(error, i18n),
    )

  /** Shows what a write has answered, and says what it has done. */
  async function run(write: Promise<AccreditationState>, done?: string) {
    // Takes a write that has already been started and never rejects: a failure is told to the user
    // and becomes `false`. `saveCategories` chains its steps on that result.
    try {
      show({ badges: await write })
      if (done) toastService.success(done)
      return true
    } catch (error) {
      tellFailure(error)
      return false
    }
  }

  const context = (): DrawingContext => ({
    compName: state.badges.compName,
    logo: state.badges.logo,
    tourCode: state.badges.tourCode,
    sessionLabel: t('acc.session', 'Session'),
    targetLabel: t('acc.target', 'Target'),
  })

  /** Whose card the editor and the list of models show, with a photo if possible. */
  function previewPerson(categories: readonly string[] = []): Person {
    const { people } = state
    const inCategories = people.filter(({ category }) => categories.includes(category))
    const hasPhoto = (person: Person) => person.hasPhoto
    // Goes from best to worst: somebody of the wanted categories with a photo, the first of those
    // categories, anybody with a photo, the first person, and at last the sample. With no
    // categories given, the first two steps find nobody.
    const found = inCategories.find(hasPhoto) ?? inCategories[0] ?? people.find(hasPhoto) ?? people[0] ?? SAMPLE
    // Asks for the photo and then takes whatever is there already. The view redraws when pictures
    // change, so one that arrives later still appears.
    pictures.want([found])
    return { ...found, photo: pictures.of(found) }
  }

  /** Without a logo, none is shown, whatever was chosen once. */
  const shownOptions = (options: Editor['options']) => {
    const clean = cleanOptions(options)
    return { ...clean, logo: clean.logo && state.badges.logo !== '' }
  }

  // Worked out afresh on each call from the current people, models and choices, so a result must
  // be held by whoever needs it to stay the same.
  const printRun = () => planPrintRun(state.people, state.badges.cards, place.print)

  async function readWithPhotos(people: readonly Person[]): Promise<Person[]> {
    const read: Person[] = []
    // Reads in turn, not side by side: 100 people become parts of 40, 40 and 20.
    for (let start = 0; start < people.length; start += PHOTOS_TOGETHER) {
      const part = people.slice(start, start + PHOTOS_TOGETHER)
      const found = await saveService.stored(() =>
        service.people(tournamentId, { photos: true, ids: part.map(({ id }) => id) }),
      )
      const byId = new Map(found.map((person) => [person.id, person]))
      // Goes by the list asked for and not by the answer, which keeps the order of printing.
      // Somebody missing from the answer is kept as already known instead of losing the card.
      read.push(...part.map((person) => byId.get(person.id) ?? person))
    }
    return read
  }

  /** What its user waits for, so that a second press does nothing. */
  let busyWith: 'card' | 'print' | undefined
  let scans = 0
  let verdict: Verdict = { state: 'waiting' }

  /** The photos of somebody that wait to be saved. */
  const unsavedPhotos = (enId: number) =>
    saveService.of('badges', 'setPhoto').filter(({ args: [id, of] }) => id === tournamentId && of === enId)

  // `busyWith` and `verdict` are functions because the variables behind them are reassigned; a
  // copied value would stay as it was at the start. `place` is the shared object itself, so views
  // see its changes directly.
  return {
    ...competition,
    ...drafts,
    place,
    pictures,
    context,
    previewPerson,
    shownOptions,
    printRun,
    mayWrite: competition.may(badgeOperations.saveCard),
    busyWith: () => busyWith,
    verdict: () => verdict,

    open(tab: Tab) {
      // Has to be read before the tab is replaced. Leaving the gate calls for a full refresh, as
      // people were not read again there; if that fails, the page keeps what it has.
      const wasGate = place.tab === 'gate'
      place.tab = tab
      writeAddress(place)
      draw()
      if (wasGate) competition.refresh().catch(() => {})
    },

    newCard(type: CardType) {
      // Number 0 stands for a model that is not stored yet; `saveCard` returns to it when the
      // stored one is gone. Each type needs at least one template, since the first is taken
      // without a check.
      place.editor = {
        type,
        number: 0,
        paper: 'A4',
        categories: [],
        template: templatesFor(type)[0]!.id,
        name: type === 'A' ? t('acc.defaultBadgeName', 'Badge') : t('acc.defaultBibName', 'Bibs'),
        options: { ...DEFAULT_OPTIONS, logo: state.badges.logo !== '' },
      }
      draw()
    },

    editCard(card: CardModel) {
      place.editor = editorOf(card)
      draw()
    },

    closeEditor() {
      place.editor = undefined
      draw()
    },

    /** Keeps the editor open where the model is refused. */
    async saveCard() {
      const { editor } = place
      if (!editor || busyWith) return
      // Built before the wait, so what is typed during the save is not part of it.
      const change = changeOf({ ...editor, options: shownOptions(editor.options) })
      busyWith = 'card'
      draw()
      try {
        const badges = await service.saveCard(tournamentId, change)
        // Closes the editor only if it is still the one that was saved; another opened during the
        // wait stays open.
        if (place.editor === editor) place.editor = undefined
        show({ badges })
        toastService.success(t('acc.saved', 'Model saved. Ianseo can print it too.'))
      } catch (error) {
        // Whoever saves again means to replace what he has just been told of, or to add anew what is gone.
        if (isCoded(error) && error.stored) editor.was = joinFields(editor.was ?? {}, recordOf(error.stored))
        // The model was deleted meanwhile. Without a number and without `was`, the next save adds
        // it as new.
        if (isCoded(error, 'NOT_FOUND')) Object.assign(editor, { number: 0, was: undefined })
        tellFailure(error)
      } finally {
        busyWith = undefined
        draw()
      }
    },

    deleteCard: ({ type, number }: CardModel) => run(service.deleteCard(tournamentId, type, number)),

    /** Saves what was changed of colours, zones and their names, and nothing else. */
    async saveCategories() {
      // Names go first, and only if they changed; if they are refused, the categories are not
      // sent. The page is read again in either case, because names may be stored while categories
      // are not. Drafts are forgotten only after both steps succeeded; otherwise they stay for
      // another try.
      const { names, categories, forget } = drafts.changes()
      const isSaved =
        (!names || (await run(service.saveAreaNames(tournamentId, names)))) &&
        (await run(
          service.saveCategories(tournamentId, { categories }),
          t('acc.catsSaved', 'Colours and zones saved.'),
        ))
      await competition.refresh().catch(() => {})
      if (isSaved) forget()
      else drafts.seeStored()
    },

    /** Goes on with the next who has none, where those are listed. Whoever was looked up stays, with the photo. */
    savePhoto(person: Person, photo: string) {
      const starts = startsOf(state.people, person.id)
      // One person can have several starts, and the new photo is shown on each of them before it
      // is stored.
      for (const { id } of starts) pictures.keep(id, photo, UNSAVED)
      const saving = saveService.save('badges', 'setPhoto', [tournamentId, person.id, { photo }], {
        label: `${nameOf(person)} · ${t('acc.photo', 'Photo')}`,
        onStored: () => toastService.success(t('acc.photoSaved', 'Photo saved.')),
      })
      if (place.photos.filter === 'missing' && !place.photos.search.trim()) {
        // The starts just handled are excluded by hand, so that the search cannot offer the same
        // person again. If nobody else lacks a photo, the selection stays.
        const next = filterPeople(state.people, { withoutPhoto: true }).find((other) => !starts.includes(other))
        if (next) place.photos.id = next.id
      }
      draw()
      return saving
    },

    async deletePhoto({ id }: Person) {
      // One that still waits would come after its deletion.
      const drop = () => {
        for (const save of unsavedPhotos(id)) saveService.drop(save.id)
      }
      // Dropped twice on purpose: the first call removes what has not begun, `whenIdle` lets a
      // running save finish, and the second removes what was queued during that wait. Only then is
      // the stored photo deleted.
      drop()
      await saveService.whenIdle()
      drop()
      try {
        await service.deletePhoto(tournamentId, id)
        await competition.refresh()
      } catch (error) {
        toastService.error(failureText(error, i18n))
      }
    },

    /** Makes a document for each model, since cards of different sizes never share a sheet. */
    async print() {
      if (busyWith) return
      const { groups, type } = printRun()
      // The groups are taken from one print run, so ids and documents speak of the same people
      // even if the list changes while the documents are made.
      const ids = groups.flatMap(({ people }) => people.map(({ id }) => id))
      const shown: Record<number, Shown> = {}
      const printed = groups.map(({ card, people }) =>
        printsService.printCards({ ...card, options: shownOptions(card.options) }, context(), async () => {
          // People are read again, with photos, when the document asks for them. What each card
          // shows is noted at that moment under the person's id, and `markPrinted` later sends it
          // along.
          const read = await readWithPhotos(people)
          for (const person of read) shown[person.id] = shownOn(card, person)
          return read
        }),
      )
      busyWith = 'print'
      draw()
      try {
        // One failed document rejects the whole, so `place.printed` is not set and nothing from
        // this run can be marked.
        await Promise.all(printed)
        place.printed = { ids, type, shown }
        toastService.info(
          t('acc.print.done', 'PDF ready. Once printed, mark them as printed to find the missing ones next time.'),
        )
      } catch (error) {
        toastService.error(failureText(error, i18n))
      } finally {
        busyWith = undefined
        draw()
      }
    },

    markPrinted() {
      if (!place.printed) return
      const { ids, type, shown } = place.printed
      const n = ids.length
      // Cleared before the save is queued, so a second press finds nothing to mark. The needed
      // values were taken out just above.
      place.printed = undefined
      saveService.save('badges', 'markPrinted', [tournamentId, { ids, type, printed: true, shown }], {
        label: t('acc.print.marking', { n }, '{n} {n|card|cards} printed'),
        onStored({ count, changed = [] }) {
          toastService.success(t('acc.print.marked', { n: count }, '{n} {n|badge|badges} marked as printed.'))
          if (!changed.length) return
          const names = changed.map(nameOf).join(', ')
          // Sticky, because these people hold a card that no longer matches and the list of names
          // must not vanish unread. The refresh then brings their current data.
          toastService.warning({
            message: t('acc.print.changed', { names }, 'Changed since the PDF was made, print again: {names}'),
            sticky: true,
            isOfCompetition: true,
          })
          competition.refresh().catch(() => {})
        },
      })
      draw()
    },

    /** Checks a badge. What the gate says is always of the one that was scanned last. */
    async scan(code: string) {
      // Each scan takes its own number, and `tell` ignores any but the latest. If scan 4 answers
      // after scan 5 has begun, `own` is 4 and `scans` is 5, so the late answer cannot replace the
      // verdict on the newer badge.
      const own = ++scans
      const tell = (next: Verdict) => {
        if (own !== scans) return
        verdict = next
        draw()
      }
      tell({ state: 'checking' })
      try {
        // The time of the scan is taken from this device when the request is made. The wait is
        // limited to 8,000 milliseconds, so that a slow network does not hold up the gate.
        const result = await inTime(
          service.scan(tournamentId, { code, ...place.gate, at: localSqlDateTime() }),
          PATIENCE_MILLISECONDS,
          'No answer',
        )
        // The answer brings the photo along, and keeping it here spares a separate read for the
        // picture.
        if (result.found) pictures.keep(result.person.id, result.person.photo, result.person.photoTime)
        tell({ state: 'known', result })
        navigator.vibrate?.(result.found && result.allowed ? BUZZ.granted : BUZZ.refused)
        // Its failure is swallowed here because it stands inside the `try`: otherwise a failed
        // refresh of the figures would turn a verdict already given into 'failed'.
        await readGate().catch(() => {})
      } catch (error) {
        tell({ state: 'failed', reason: failureText(error, i18n) })
        navigator.vibrate?.(BUZZ.refused)
      }
    },
  }
}
/**
 * Derived from the function itself, so a new action is known to the views at once; the null for a
 * missing competition is taken out.
 */
export type AccreditationViewModel = NonNullable<Awaited<ReturnType<typeof createAccreditationViewModel>>>
