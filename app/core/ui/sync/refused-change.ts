import type { LockKey } from '../../engine/locks/lock-bits'
import { phaseNamed } from '../../engine/locks/locks'
import { conflictsOf, isDeletion } from '../../engine/operations/changes'
import { codedError } from '../../errors'
import { failureText } from '../../i18n/failures'
import type { I18n, Translate } from '../../i18n/i18n'
import { isRecord, recordOf } from '../../records'
import type { SyncCoordinator } from '../../repositories/linked/sync-coordinator'
import { type Html, html } from '../html'
import { lockPhaseLabel } from '../lock/lock-toggle'

export type RefusedItem = Awaited<ReturnType<SyncCoordinator['conflicts']>>['items'][number]

/** What a change is of, by its domain; the others are named by their screen. */
const kindOf = (domain: string, t: Translate) => {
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

const COLUMNS: readonly (readonly [RegExp, (t: Translate, number: string) => string])[] = [
  [/^QuD(\d)Score$/, (t, number) => t('sync.column.distance', { number }, 'Distance {number}')],
  [/^QuD(\d)Gold$/, (t, number) => t('sync.column.distanceGold', { number }, 'Distance {number}, 10s')],
  [/^QuD(\d)Xnine$/, (t, number) => t('sync.column.distanceXnine', { number }, 'Distance {number}, Xs / 9s')],
  [/^QuScore$|^score$/, (t) => t('sync.column.QuScore', 'Score')],
  [/^QuGold$|^golds$/, (t) => t('sync.column.QuGold', '10s')],
  [/^QuXnine$|^xnines$/, (t) => t('sync.column.QuXnine', 'Xs / 9s')],
  [/^QuTarget$|^target$|^targetNo$/, (t) => t('sync.column.QuTargetNo', 'Target')],
  [/^QuLetter$|^letter$|^targetLetter$/, (t) => t('sync.column.letter', 'Letter')],
  [/^QuSession$|^session$/, (t) => t('sync.column.QuSession', 'Session')],
  [/^(En)?status$/i, (t) => t('sync.column.EnStatus', 'Status')],
  [/^lastName$/, (t) => t('sync.column.EnFirstName', 'Last name')],
  [/^firstName$/, (t) => t('sync.column.EnName', 'First name')],
  [/^club$|^clubCode$/, (t) => t('sync.column.EnCountry', 'Club')],
  [/^exempt$/, (t) => t('greffe.status.exempt', 'Exempt')],
  [/^note$/, (t) => t('greffe.note', 'Note')],
  [/^label$|^name$/, (t) => t('sync.column.ToName', 'Name')],
  [/^positions$/, (t) => t('awards.col.positions', 'Places')],
  [/^nameTrans$/, (t) => t('awards.col.trans', 'Name (2nd language)')],
]

const ID = /^\d+$/

/** A column as people know it; one that has no name here stands for itself. */
function columnName(path: readonly string[], i18n: I18n): string {
  const { t } = i18n
  const column = path.findLast((name) => !ID.test(name)) ?? ''
  if (path[0] === 'locked') return lockPhaseLabel(phaseNamed(column as LockKey), i18n)
  for (const [pattern, name] of COLUMNS) {
    const found = pattern.exec(column)
    if (found) return name(t, found[1] ?? '')
  }
  return path.filter((name) => !ID.test(name)).join(' · ')
}

const textOf = (value: unknown, t: Translate): string => {
  if (Array.isArray(value)) return value.map((item) => textOf(item, t)).join(', ')
  if (typeof value === 'boolean') return value ? t('common.yes', 'Yes') : t('common.no', 'No')
  return value === undefined || value === null || value === '' ? '—' : typeof value === 'object' ? '…' : String(value)
}

const lockText = (value: unknown, t: Translate) =>
  value ? t('locks.toggle.lockedReadOnly', 'Locked - read only') : t('locks.toggle.open', 'Open')

const UNSPOKEN = ['photoLength', 'length', 'members', 'pages', 'awarders', 'options', 'template', 'paper', 'typeId']

/** What stood there before, what stands on the web, and what was typed here. */
function compared({ args, refusal }: RefusedItem, i18n: I18n): Html | false {
  const { t } = i18n
  const { was } = recordOf(args.at(-1))
  // One value may stand for all whom a change names.
  const at = (value: unknown, path: readonly string[]) =>
    path.reduce<unknown>((found, name) => (isRecord(found) ? found[name] : found), value)
  // Of a list, nobody can tell here which item is meant, and some of what is compared says nothing to people.
  const isNamed = ([name = '']: readonly string[]) =>
    !UNSPOKEN.includes(name) && [was, args.at(-1)].some((fields) => name in recordOf(fields))
  const shown = (value: unknown, [name]: readonly string[]) => (name === 'locked' ? lockText : textOf)(value, t)
  const rows = conflictsOf(args, refusal.stored).filter(({ path }) => isNamed(path))
  if (!rows.length) return false
  const [before, web, here] = [
    t('sync.conflicts.before', 'Before'),
    t('sync.conflicts.web', 'On the web'),
    t('sync.conflicts.local', 'On this computer'),
  ]
  return html`
    <table class="mw-table sync-change__values">
      <thead>
        <tr><td></td>${[before, web, here].map((name) => html`<th scope="col">${name}</th>`)}</tr>
      </thead>
      <tbody>
        ${rows.map(
          ({ path, stored }) => html`
            <tr>
              <th scope="row">${columnName(path, i18n)}</th>
              <td data-label="${before}">${shown(at(was, path), path)}</td>
              <td data-label="${web}">${shown(stored, path)}</td>
              <td data-label="${here}">${shown(at(args.at(-1), path), path)}</td>
            </tr>`,
        )}
      </tbody>
    </table>`
}

/** A change that the web has refused, with why, and what its user can do about it. */
export function renderRefused(item: RefusedItem, i18n: I18n): Html {
  const { t } = i18n
  const { key, domain, label, user, competition, refusal, choice, createdAt } = item
  const time = new Date(createdAt).toLocaleTimeString(i18n.getLocale(), { timeStyle: 'short' })
  const reason = failureText(codedError(refusal.code, refusal.message, { ...refusal }), i18n)
  const isDeleted = isDeletion(item.name) && refusal.code === 'CHANGED_MEANWHILE'
  const option = (value: 'web' | 'local', name: string) => html`
    <label class="mw-chip">
      <input type="radio" name="choice-${key}" value="${value}" data-key="${key}" ${choice === value && html`checked`}>${name}
    </label>`
  return html`
    <li class="sync-change ${!choice && 'is-open'}" data-key="change-${key}">
      <p class="sync-change__title"><strong>${[kindOf(domain, t), label].filter(Boolean).join(' · ')}</strong></p>
      <p class="mw-muted">${[competition, time, user].filter(Boolean).join(' · ')}</p>
      <p>${isDeleted ? t('sync.conflicts.deletedLocal', 'Deleted here, changed on the web.') : reason}</p>
      ${compared(item, i18n)}
      <div class="mw-row">
        ${
          refusal.isOutdated
            ? option('web', t('sync.conflicts.dismiss', 'Typed anew, or no longer needed'))
            : html`${option('web', t('sync.conflicts.keepWeb', 'Keep the web'))}${option('local', t('sync.conflicts.keepLocal', 'Keep this computer'))}`
        }
      </div>
    </li>`
}
