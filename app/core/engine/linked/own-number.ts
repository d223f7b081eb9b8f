/**
 * Competitions number screens, pages and faces by themselves, each by the next number. Somebody may add another one on the
 * web while a linked computer is away: what that adds gets a number far beyond those, which nobody else takes.
 */
export const ownNumber = () => 1_000_000 + Math.floor(Math.random() * 1_000_000_000)
