/*
 * Turns the lanes of a session into a description of A4 pages filled with score cards. The
 * options, the layout and the kind of card are settled once and gathered in a set that is handed
 * to each card. Pages then come target by target, distance by distance, and in slices when a
 * target has more lanes than the layout has slots. Each page is a list of blocks of its own, and
 * the lists are strung together at the end with page breaks between them.
 */
import { inSlices } from '../../../collections'
import { scorekeeperQrPayload } from '../../../engine/devices/scorekeeper-qr'
import { isOnCourse } from '../../../engine/field/courses'
import { createDistanceNamer, NOT_SHOT } from '../../../engine/rules/category-distances'
import { type Block, type DocumentDescription, documentInfo } from '../../description'
import type { ArcherRow } from '../../pdf-context'
import type { ScoreCardContext } from '../../score-card-context'
import type { CardSet } from './card'
import { badgeName } from './card-heading'
import { getPrintLayers, resolveOptions } from './card-options'
import { type CardDistance, sessionDistances } from './distances'
import { drawFieldCard } from './field-card'
import { type Lane, laneLetters, lanesByTarget } from './lanes'
import { drawPageHeader, drawScorekeeperQr } from './page-frame'
import { fieldLayout, targetLayout } from './page-layouts'
import { drawTargetCard } from './target-card'

/** The golds and the tens, or whatever the archer's face counts. */
function buildFaceLabels({ tournament, targetFaces }: ScoreCardContext): CardSet['faceLabels'] {
  const faces = new Map(targetFaces.map((face) => [face.TfId, face]))
  return (archer?: ArcherRow) => {
    const face = archer && faces.get(archer.EnTargetFace)
    // The face's own label goes before the competition's, and an empty one counts as missing. If
    // both labels come out the same, the target card draws one count column instead of two.
    return [face?.TfGolds || tournament?.ToGolds || '10+X', face?.TfXNine || tournament?.ToXNine || 'X']
  }
}

/** Devices in live mode read no codes, and those in pro mode are given them only where somebody asks for it. */
function wantsQrCode({ scorekeeper, tournament, pdfOptions }: ScoreCardContext) {
  if (!scorekeeper.serverUrl || !tournament?.ToCode || scorekeeper.mode === 'ng-live') return false
  // An explicit choice wins either way, but it cannot bring back a code that the line above has
  // ruled out.
  return pdfOptions.qrCode ?? scorekeeper.mode !== 'ng-pro'
}

/** The blank lanes of a target that nobody knows yet. */
const blankLanes = (context: ScoreCardContext): Lane[][] => [
  laneLetters(context).map((letter) => ({ target: 0, letter })),
]

/**
 * The cards on which a session's arrows are written: a page for each target and distance. Blank cards and what is printed
 * onto them later fall on the same places as whole cards.
 */
export function buildScoreCardsDocument(context: ScoreCardContext): DocumentDescription {
  const { tournament, selectedSession, selectedSessionId, pdfOptions, preferences, labels } = context
  const { branding = {}, clubBadges, scorekeeper } = context
  const layers = getPrintLayers(pdfOptions.printMode ?? 'complete')
  const isField = pdfOptions.field ?? isOnCourse(tournament)
  const options = resolveOptions(pdfOptions, isField, wantsQrCode(context))
  // An explicit false also overrides the preference. The result matters for target cards alone,
  // since the field layout does not receive it.
  const isHorizontal = pdfOptions.horizontal ?? /^(4x1|1x4)/.test(preferences.scoreCardLayout)
  const layout = isField
    ? fieldLayout(options)
    : targetLayout(laneLetters(context).length, { ...options, isHorizontal })
  const drawCard = isField ? drawFieldCard : drawTargetCard
  const set: CardSet = {
    labels,
    layers,
    options,
    tournament,
    session: selectedSession,
    sessionOrder: selectedSessionId,
    branding,
    clubBadges,
    distanceName: createDistanceNamer(context.tournamentDistances, context.tournament?.ToType ?? 0),
    faceLabels: buildFaceLabels(context),
  }

  // Without a list each distance is wanted; with an empty list none is, and the document ends up
  // with its notice instead of cards.
  const wanted = sessionDistances(context).filter(({ number }) => pdfOptions.distances?.includes(number) ?? true)
  // A blank sheet serves any distance, so one page is enough. The first wanted distance still
  // supplies the ends and arrows for the grid, while number 0 marks it as belonging to no distance
  // in particular.
  const distances = layers.showData ? wanted : wanted.slice(0, 1).map((distance) => ({ ...distance, number: 0 }))
  const targets = layers.showData ? lanesByTarget(context) : blankLanes(context)

  function drawPage(lanes: Lane[], distance: CardDistance): Block[] {
    const nodes: Block[] = []
    if (options.pageHeader && layers.showTemplate) drawPageHeader(nodes, layout.pageOrientation, set)
    // There must be no more lanes than slots here; the slicing below sees to that.
    for (const [index, lane] of lanes.entries()) drawCard(nodes, layout.slots[index]!, lane, distance, set)
    // On a course a page with free slots, such as the last slice of a target, goes without the
    // code. Target cards have no such condition.
    const hasRoom = !isField || lanes.length === layout.slots.length
    // Blank lanes have target 0, which also keeps the code off.
    const target = lanes[0]?.target ?? 0
    if (layout.qr && layers.showData && hasRoom && target) {
      const place = { tourCode: tournament!.ToCode, session: selectedSessionId, distance: distance.number, target }
      drawScorekeeperQr(nodes, layout.qr, scorekeeperQrPayload({ ...scorekeeper, ...place }))
    }
    return nodes
  }

  const pages = targets.flatMap((lanes) => {
    // The first archer found speaks for the whole target: a distance which that archer does not
    // shoot is dropped for everybody there. A target without archers keeps each distance.
    const first = lanes.find(({ archer }) => archer)?.archer
    const shot = distances.filter(({ number }) => !first || set.distanceName(first, number) !== NOT_SHOT)
    // Five lanes on three slots give two pages for each distance, with three cards and then two.
    return shot.flatMap((distance) => inSlices(lanes, layout.slots.length).map((onPage) => drawPage(onPage, distance)))
  })
  // Each page opens with an empty text that holds the page break. For index 0 the spread adds
  // nothing, so no blank sheet comes first. Without pages a portrait sheet carries the notice
  // alone.
  return {
    info: documentInfo(labels.scorecardsTitle),
    pageSize: 'A4',
    pageOrientation: pages.length ? layout.pageOrientation : 'portrait',
    pageMargins: [0, 0, 0, 0],
    defaultStyle: { fontSize: 8, color: '#000000' },
    images: imagesOf(set),
    content: pages.length
      ? pages.flatMap((nodes, index) => [{ text: '', ...(index && { pageBreak: 'before' as const }) }, ...nodes])
      : [{ text: labels.noAssignedArchers, margin: [40, 40, 40, 40] }],
  }
}

function imagesOf({ branding = {}, clubBadges }: CardSet) {
  const badges = Object.entries(clubBadges).map(([club, picture]) => [badgeName(club), picture] as const)
  // Badges come after the branding, so on an equal name the badge's picture would win.
  return Object.fromEntries([...Object.entries(branding), ...badges].map(([name, { uri }]) => [name, uri]))
}
