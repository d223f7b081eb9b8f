/** The competition's logos as data URIs; empty where there is none. */
export interface Branding {
  logoLeft: string
  logoRight: string
  logoBottom: string
}

/** The badges of clubs as data URIs, by the club's code. */
export type ClubBadges = Readonly<Record<string, string>>
