/** The federation's codes for what kind of competition this is: two for any that counts, then championships. */
export const FEDERATION_LEVELS = ['S', 'SP', 'D', 'R', 'N', 'E', 'M', 'O'] as const
export type FederationLevel = (typeof FEDERATION_LEVELS)[number]

export const levelNamed = (text: string) => FEDERATION_LEVELS.find((level) => level === text.trim().toUpperCase())
