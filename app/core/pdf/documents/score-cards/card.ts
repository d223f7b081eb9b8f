import { dayOf } from '../../../days'
import type { SessionRow } from '../../../db/schema'
import { storedName } from '../../../engine/names'
import type { TournamentDetails } from '../../../engine/tournaments/tournament-details'
import type { DocumentLabels } from '../../labels'
import type { ArcherRow } from '../../pdf-context'
import type { Branding, ClubBadges } from '../../pictures'
import type { ScoreCardContext } from '../../score-card-context'
import type { Layers } from '../drawing-kit'
import type { CardOptions } from './card-options'

/** What all cards of a session have in common. */
export interface CardSet {
  labels: DocumentLabels
  layers: Layers
  options: CardOptions
  tournament: ScoreCardContext['tournament']
  session?: SessionRow
  sessionOrder: number
  branding?: Branding
  clubBadges: ClubBadges
  distanceName(archer: ArcherRow, distance: number): string
  /** What is counted beside the points; one text twice where the face counts one thing alone. */
  faceLabels(archer?: ArcherRow): [golds: string, xNine: string]
}

/** The room of a card on its page, in millimetres. */
export interface Slot {
  x: number
  y: number
  w: number
  h: number
}

export const GREY = '#e8e8e8'
export const LIGHT = '#f8f8f8'
/** From the top of a card to its grid. */
export const TOP_OFFSET = 30
/** Between the word for the total and its box. */
export const TOTAL_GAP = 0.8

export const joined = (separator: string, ...parts: (string | number | undefined)[]) =>
  parts.filter(Boolean).join(separator)

export const oneLine = (text: string) => text.replaceAll(/[\r\n]+/g, ' ')

export const nameOnCard = ({ EnFirstName, EnName, EnCode }: ArcherRow) => storedName(EnFirstName, EnName) || EnCode

export const sessionLabel = ({ labels, session, sessionOrder }: CardSet) =>
  session?.SesName.trim() || `${labels.scLabel.replace('{label}', labels.session)} ${sessionOrder}`

const written = (stored: string) => dayOf(stored)?.split('-').reverse().join('-')

export function formatDates(
  { ToWhenFrom, ToWhenTo }: Pick<TournamentDetails, 'ToWhenFrom' | 'ToWhenTo'>,
  { scDates, scOneDay }: Pick<DocumentLabels, 'scDates' | 'scOneDay'>,
) {
  const [from, to] = [written(ToWhenFrom), written(ToWhenTo)]
  if (!from) return ''
  if (!to || to === from) return scOneDay.replace('{date}', from)
  return scDates.replace('{from}', from).replace('{to}', to)
}

/** Where and when, as it stands below the competition's name. */
export const placeAndDates = (tournament: TournamentDetails, labels: DocumentLabels) =>
  joined(', ', oneLine(tournament.ToWhere), formatDates(tournament, labels))

/** Ianseo's own readers find the archer and the distance by it. */
export const barcodeText = ({ EnCode, EnDivision, EnClass }: ArcherRow, distance: number) =>
  joined('-', EnCode.replace(/^_/, 'UU'), EnDivision, EnClass, distance)
