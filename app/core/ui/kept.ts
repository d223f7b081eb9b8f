/** What somebody finds again on a screen that he comes back to, apart for each competition. It goes with the page. */
export function keptByCompetition<Kept>(begin: () => Kept) {
  const known = new Map<number, Kept>()
  return (tournamentId: number): Kept => {
    const kept = known.get(tournamentId) ?? begin()
    known.set(tournamentId, kept)
    return kept
  }
}
