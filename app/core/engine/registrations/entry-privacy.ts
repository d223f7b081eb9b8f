/** The module under whose parameters stands who opposes the publication of results. Ianseo's own pages read them, too. */
export const PRIVACY_MODULE = 'MarwenPrivacy'

const PREFIX = 'gdpr.optout.'

/** The parameter that holds an entry's choice: "1" for an opposition. */
export const optOutParameter = (entryId: number) => `${PREFIX}${entryId}`

/** The entries of those who oppose it, from the module's parameters of a competition. */
export const optedOutEntries = (parameters: Readonly<Record<string, string>>): Set<number> =>
  new Set(
    Object.entries(parameters).flatMap(([parameter, value]) => {
      const id = parameter.startsWith(PREFIX) && value === '1' ? Number(parameter.slice(PREFIX.length)) : 0
      return id > 0 ? [id] : []
    }),
  )
