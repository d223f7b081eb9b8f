const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'
export const MOST_ARCHERS_PER_TARGET = LETTERS.length

/** The letters of the places on a target. */
export const lettersOf = (archersPerTarget: number) => [...LETTERS.slice(0, archersPerTarget)]

export const isLetterOf = (letter: string, archersPerTarget: number) =>
  letter.length === 1 && LETTERS.slice(0, archersPerTarget).includes(letter)

/** Target numbers have four digits in the text that names a place. */
export const LAST_TARGET = 9999

/** A place as Ianseo names it: the session, the target and the letter, as in 10021A. */
export const placeNumber = (session: number, target: number, letter: string) =>
  `${session}${String(target).padStart(4, '0')}${letter.toUpperCase()}`

/** The rows of a session's places: one for each archer on each of so many targets. */
export function placesOf(
  tournamentId: number,
  session: number,
  firstTarget: number,
  targets: number,
  archersPerTarget: number,
) {
  const letters = lettersOf(archersPerTarget)
  return Array.from({ length: targets }, (_, index) => firstTarget + index).flatMap((target) =>
    letters.map((letter) => ({
      AtTournament: tournamentId,
      AtTargetNo: placeNumber(session, target, letter),
      AtSession: session,
      AtTarget: target,
      AtLetter: letter,
    })),
  )
}
