/*
 * Renders a small badge for a club, falling back from its image to initials and then to two
 * dashes; it is hidden from screen readers because the name stands beside it.
 */
import type { Translator } from '../../i18n/i18n'
import { type Html, html } from '../html'

interface ClubAvatar {
  clubCode?: string
  clubName?: string
  /** Of `getClubBadges`. */
  imageUrl?: string
}

/**
 * Two words or more give the first letters of the first two, so "Arc Club Nord" becomes "AC"; a
 * single "Nord" becomes "NO". An empty name gives an empty text, which the caller replaces.
 */
function initialsOf(name: string): string {
  const [first = '', second] = name.trim().split(/\s+/)
  return (second ? first.charAt(0) + second.charAt(0) : first.slice(0, 2)).toUpperCase()
}

/** A club's badge, or its initials, beside its name. */
export function renderClubBadgeAvatar({ clubCode = '', clubName = '', imageUrl }: ClubAvatar, { t }: Translator): Html {
  const title = [clubName, clubCode].filter(Boolean).join(' - ')
  return html`
    <span class="mw-club-badge" aria-hidden="true" title="${title || t('registration.clubBadges.missing', 'Missing club badge')}">${imageUrl ? html`<img src="${imageUrl}" alt="" loading="lazy" decoding="async">` : initialsOf(clubName || clubCode) || '--'}</span>`
}
