/** Two machines must place the same archers alike, whatever their languages are. */
export const { compare } = new Intl.Collator('fr')
