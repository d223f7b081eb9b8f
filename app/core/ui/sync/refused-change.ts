/*
 * Renders one refused change as a list item: what it is and whose, why it was refused, a table of
 * both sides, and a radio button for each possible answer. The rows come from comparedValues, and
 * whether there are any decides if an explanation is still needed. Nothing is decided or kept
 * here. A choice leaves through the radio buttons, whose value is the answer and whose data-key is
 * the key of the item, and comes back as `item.choice` with the next render.
 */
import { isDeletion } from '../../engine/operations/changes'
import { codedError } from '../../errors'
import { languageOf } from '../../i18n/days'
import { failureText } from '../../i18n/failures'
import type { I18n, Translate } from '../../i18n/i18n'
import { type Html, html } from '../html'
import { type ComparedValue, comparedValues, type RefusedItem } from './compared-values'

/** What a change is of, by its domain; the others are named by their screen. */
const kindOf = (domain: string, t: Translate) => {
  // Several domains share a name on purpose of reading alike: four of them are about an 'Archer'.
  // A domain that is not listed falls back to 'Settings', so a new one needs an entry here to be
  // told apart.
  const kinds: Record<string, string> = {
    results: t('sync.table.Qualifications', 'Qualification score'),
    beursault: t('sync.table.Qualifications', 'Qualification score'),
    brackets: t('sync.table.Finals', 'Individual match'),
    teamBrackets: t('sync.table.TeamFinals', 'Team match'),
    registration: t('sync.table.Entries', 'Archer'),
    registrationImport: t('sync.table.Entries', 'Archer'),
    onlineRegistrations: t('sync.table.Entries', 'Archer'),
    participants: t('sync.table.Entries', 'Archer'),
    greffe: t('nav.greffe', 'Registration desk'),
    badges: t('nav.accreditation', 'Accreditation'),
    awards: t('nav.awards', 'Ceremonies'),
    tv: t('nav.display', 'Hall display'),
    records: t('nav.records', 'Records'),
    finals: t('nav.finals', 'Finals'),
    finalReport: t('nav.finalReport', 'Final report'),
    rules: t('sync.table.Tournament', 'Competition'),
    fieldPlan: t('sync.table.Field', 'Place on the field'),
    session: t('sync.table.Session', 'Session'),
    tournament: t('sync.table.Tournament', 'Competition'),
    teams: t('sync.table.Teams', 'Team'),
    runArchery: t('sync.table.RunArchery', 'Race'),
    roundRobin: t('sync.table.RoundRobin', 'Pool match'),
    zedazire: t('sync.table.Scores', 'Score'),
  }
  return kinds[domain] ?? t('sync.table.Settings', 'Settings')
}

/** Whoever decides sees no more than this: what it is, and whose. */
function titleOf({ domain, name, here, web }: Pick<RefusedItem, 'domain' | 'name' | 'here' | 'web'>, t: Translate) {
  // In the domains of brackets, entering a match concerns that match; whatever else is done there
  // concerns the bracket.
  const isDraw = ['brackets', 'teamBrackets'].includes(domain) && name !== 'enterMatch'
  const kind = isDraw ? t('sync.table.Bracket', 'Bracket') : kindOf(domain, t)
  // This computer's name for the person goes first, the web's is taken when there is none. Empty
  // parts are dropped, so no separator is left dangling.
  return [kind, here.who || web?.who].filter(Boolean).join(' · ')
}

/** Both times, as exactly as it takes to tell them apart; with the day, unless it is this one. */
function momentsOf({ web, createdAt }: RefusedItem, i18n: I18n) {
  // A missing moment gives an empty string, which the headings can show as it is.
  const write = (moment: string | undefined, timeStyle: 'short' | 'medium') => {
    if (!moment) return ''
    // Compares calendar days in the local time zone, not a span of 24 hours.
    const isToday = new Date(moment).toDateString() === new Date().toDateString()
    const style = { timeStyle, dateStyle: isToday ? undefined : ('short' as const) }
    return new Date(moment).toLocaleString(languageOf(i18n.getLocale()), style)
  }
  // At 14:05:10 and 14:05:42 both short forms read the same, so both are written again with
  // seconds. Moments of different days do not count as equal, since the short form of another day
  // carries its date.
  const isSameMinute = write(web?.at, 'short') === write(createdAt, 'short')
  const style = isSameMinute ? 'medium' : 'short'
  // The keys are the sides of a ComparedValue, because the table looks its moments up by side. No
  // time is known for what stood there before.
  return { before: '', web: write(web?.at, style), here: write(createdAt, style) }
}

function renderValues(values: readonly ComparedValue[], item: RefusedItem, i18n: I18n): Html | false {
  const { t } = i18n
  if (!values.length) return false
  const moments = momentsOf(item, i18n)
  // `side` reads the values and `choice` is the answer that keeps them: the side 'here' goes with
  // the answer 'local'.
  const columns = [
    { side: 'before', name: t('sync.conflicts.before', 'Before'), choice: undefined },
    { side: 'web', name: t('sync.conflicts.web', 'On the web'), choice: 'web' },
    { side: 'here', name: t('sync.conflicts.local', 'On this computer'), choice: 'local' },
  ] as const
  // A column is shown once a single row knows its side; the other rows get a dash in it. Rows that
  // hold just `here` thus make a table with one column of values.
  const shown = columns.filter(({ side }) => values.some((value) => value[side] !== undefined))
  return html`
    <table class="mw-table sync-change__values">
      <thead>
        <tr>
          <td></td>
          ${shown.map(({ name, side }) => html`<th scope="col">${name} <small>${moments[side]}</small></th>`)}
        </tr>
      </thead>
      <tbody>
        ${values.map(
          (value) => html`
            <tr>
              <th scope="row">${value.name}</th>
              ${shown.map(({ side, name, choice }) => html`<td data-label="${`${name} ${moments[side]}`.trim()}" class="${choice === item.choice && 'is-kept'}">${value[side] ?? '—'}</td>`)}
            </tr>`,
        )}
      </tbody>
    </table>`
}

/** These say no more than the values on both sides. */
const SHOWN = ['CHANGED_MEANWHILE', 'SCORE_CHANGED', 'FIELD_CHANGED']

/** What its user has to know besides. */
function explanationOf(item: RefusedItem, hasValues: boolean, i18n: I18n): string {
  // The first reason that fits wins, so the order counts: a deletion on the web, a deletion here,
  // the dependence on another change, and at last the text of the refusal itself.
  const { t } = i18n
  const { name, refusal, gone, answers, behind } = item
  if (gone) return t('sync.conflicts.deletedWeb', 'Deleted on the web, changed here.')
  if (isDeletion(name) && refusal.code === 'CHANGED_MEANWHILE') {
    return t('sync.conflicts.deletedLocal', 'Deleted here, changed on the web.')
  }
  // `behind` is the change that this one hangs on, named by the same title that it bears in the
  // list.
  if (behind) {
    const what = { name: titleOf(behind, t) }
    return t('sync.conflicts.behind', what, 'Hangs on “{name}”: it can only stay together with that.')
  }
  // Silent only if the table already tells the story and there is a real choice. With a single
  // answer the reason stays, or nobody would see why the other one is missing.
  if (hasValues && SHOWN.includes(refusal.code) && answers.length > 1) return ''
  // The refusal is made into a coded error again, with all its fields, so that failureText can
  // word it like other failures.
  return failureText(codedError(refusal.code, refusal.message, { ...refusal }), i18n)
}

/** What this computer's version would cost on the web. */
function costOf({ web, answers }: RefusedItem, { t }: I18n): string {
  // Needs both: matches on the web that come later, and an answer that would keep this computer's
  // version. Otherwise there is nothing to warn of.
  if (!web?.later?.length || !answers.includes('local')) return ''
  return `${t('finals.handOver.text', 'These matches have been shot already. They keep their arrows, and go to whoever comes on now. If the other archer has really shot them, clear them first.')} ${web.later.join(' · ')}`
}

/** A change that the web has refused, with both sides of it, and what its user can do about it. `code` is known already. */
export function renderRefused(item: RefusedItem, code: string, i18n: I18n): Html {
  const { t } = i18n
  const { key, user, competition, refusal, choice, answers, isBeforehand } = item
  const values = comparedValues(item, i18n)
  const explanation = explanationOf(item, values.length > 0, i18n)
  const cost = costOf(item, i18n)
  // For an outdated change the answer is still 'web'; just its label differs.
  const names = {
    web: refusal.isOutdated
      ? t('sync.conflicts.dismiss', 'Typed anew, or no longer needed')
      : t('sync.conflicts.keepWeb', 'Keep the web'),
    local: t('sync.conflicts.keepLocal', 'Keep this computer'),
  }
  // The inputs carry the bare key, which the dialog reads when they change; the prefix keeps the
  // key of the list item distinct from it. The name of the radio buttons contains the key too, so
  // that each change is a group of its own. The competition is named only if it is not the one
  // given as `code`.
  return html`
    <li class="sync-change ${!choice && 'is-open'}" data-key="change-${key}">
      <p class="sync-change__title">
        <strong>${titleOf(item, t)}</strong>
        <span class="mw-muted">${[competition !== code && competition, user].filter(Boolean).join(' · ')}</span>
      </p>
      ${explanation && html`<p>${explanation}</p>`}
      ${renderValues(values, item, i18n)}
      ${cost && html`<p class="mw-alert mw-alert--warning">${names.local}: ${cost}</p>`}
      <div class="mw-row">
        ${answers.map(
          (answer) => html`
            <label class="mw-chip">
              <input type="radio" name="choice-${key}" value="${answer}" data-key="${key}" ${choice === answer && html`checked`}>${names[answer]}
            </label>`,
        )}
        ${isBeforehand && html`<span class="mw-muted">${t('sync.conflicts.auto', 'Most recent side chosen')}</span>`}
      </div>
    </li>`
}
