/*
 * Carries out two bulk changes to a tournament's rules: bringing the individual events in line
 * with the registered archers, and putting the rules back to the set they came from. Each works
 * out a plan first, shows it in a dialog and writes nothing until the user agrees. The plan rests
 * on freshly loaded lists in the first case and on a preview request in the second. Once something
 * has been sent, both reload RULE_LISTS even if a request fails, because the screen reads its
 * rules from `state`.
 */
import { dayOf } from '../../../core/days'
import { participantEvents, participantRequests } from '../../../core/engine/rules/participant-events'
import { buildRuleTemplateFromRawSet } from '../../../core/engine/rules/rule-template'
import { isCoded } from '../../../core/errors'
import { checkField } from '../../../core/ui/form/fields'
import { html } from '../../../core/ui/html'
import { openConfirmDialog } from '../../../core/ui/modal/dialogs'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import { progress } from '../../../core/ui/progress'
import type { TournamentViewModel } from '../tournament.vm'
import { RULE_LISTS } from './rule-dialog'
import { locateRawSet } from './set-locator'

/** Shows which individual events the registered archers need and which nobody shoots, and brings them in line. */
export async function followParticipants(vm: TournamentViewModel) {
  const { i18n, state, tournamentService, rulesService, toastService } = vm
  const { t } = i18n
  const tournamentId = state.tournament.ToId
  // The refresh runs beside the request, and both have to end before the plan is made: `state` is
  // spread into participantEvents further down, so events loaded earlier could give a wrong plan.
  // Only the first result is used, and a list missing from it counts as empty.
  const [{ entries = [], occupied_events = [] }] = await Promise.all([
    tournamentService.getTournamentLists(tournamentId, 'entries,occupied_events'),
    vm.refresh(...RULE_LISTS),
  ])
  // All events would go.
  if (!entries.length) {
    toastService.info(t('tournaments.cockpit.rules.participantEventsNobody', 'No archer is registered yet.'))
    return
  }
  const { add, remove } = participantEvents({ ...state, entries, occupied_events })
  if (!add.length && !remove.length) {
    toastService.success(
      t('tournaments.cockpit.rules.participantEventsNone', 'The individual events already match the participants.'),
    )
    return
  }

  // Both are shared between the form and the save. `draw` does nothing until the dialog hands over
  // its redraw function through `listen`, and `work` stays undefined while no request runs, which
  // keeps the progress bar away.
  let draw = () => {}
  let work: { done: number; total: number } | undefined
  const archers = (count: number) => t('tournaments.cockpit.rules.archers', { count }, '{count} archer(s)')
  const counts = await openFormDialog({
    i18n,
    lock: vm.lock,
    title: t('tournaments.cockpit.rules.participantEvents', 'Follow the participants'),
    values: { add: add.length > 0, remove: remove.length > 0 },
    fields: (form) => html`
      ${
        add.length > 0 &&
        html`
          ${checkField(form, 'add', t('tournaments.cockpit.rules.participantEventsAdd', 'Create these events for archers who have none'))}
          <ul class="rules-plan">${add.map((event) => html`<li>${event.name} <span class="mw-muted">${event.code} · ${archers(event.archers)}</span></li>`)}</ul>`
      }
      ${
        remove.length > 0 &&
        html`
          ${checkField(form, 'remove', t('tournaments.cockpit.rules.participantEventsRemove', 'Delete these events, which no archer shoots'))}
          <ul class="rules-plan">${remove.map((event) => html`<li>${event.name} <span class="mw-muted">${event.code}</span></li>`)}</ul>`
      }
      ${work && progress({ label: t('tournaments.cockpit.rules.participantEventsWork', 'Changing the events'), ...work })}`,
    listen: (_dialog, redraw) => {
      draw = redraw
    },
    saveLabel: t('tournaments.cockpit.rules.apply', 'Apply'),
    // Sends the requests one after another and redraws before each. `done` is the index of the
    // request about to start, so three requests show 0, 1 and 2 of 3; the bar is gone before 3 of
    // 3 would appear.
    async save(asked) {
      const chosen = { add: asked.add ? add : [], remove: asked.remove ? remove : [] }
      const requests = participantRequests(chosen, state.events)
      try {
        for (const [done, request] of requests.entries()) {
          work = { done, total: requests.length }
          draw()
          await rulesService.setRules(tournamentId, request)
        }
      } finally {
        // Runs after a failure too: requests that went through before it stay in force, so the
        // lists have to be loaded again, and a bar left standing would suggest that work goes on.
        work = undefined
        await vm.refresh(...RULE_LISTS)
      }
      return { added: chosen.add.length, removed: chosen.remove.length }
    },
  })
  if (!counts) return
  toastService.success(
    t('tournaments.cockpit.rules.participantEventsDone', counts, '{added} event(s) created, {removed} deleted.'),
  )
}

/** Makes the rules those of the set again that the competition came from, as long as nobody has shot. */
export async function resetRulesToSet(vm: TournamentViewModel) {
  const { i18n, state, rulesService, toastService } = vm
  const { t } = i18n
  const { tournament } = state
  // Needed twice: when the preview already reports scores or matches, and when the server refuses
  // the reset itself.
  const inUse = t(
    'tournaments.cockpit.rules.resetSetInUse',
    'Scores have been entered: the rules can no longer be reset.',
  )
  const set = await locateRawSet(tournament)
  if (!set) {
    toastService.error(
      t('tournaments.cockpit.rules.resetSetNotFound', 'The rule set of this tournament cannot be found.'),
    )
    return
  }
  // Archers' ages follow the first day.
  const startDate = dayOf(tournament.ToWhenFrom) ?? ''
  const ruleTemplate = buildRuleTemplateFromRawSet(set.raw, { startDate, name: set.label })
  // The preview brings back the counts and unknown categories that the question below shows. The
  // same template goes out again without `preview` once the user agrees, so what is applied is
  // what was counted.
  const report = await rulesService.resetRules(tournament.ToId, { ruleTemplate, preview: true })
  if (report.scores || report.matches) return void toastService.error(inUse)

  // Empty names are dropped, as they would leave bare commas in the list.
  const unknown = report.unknownCategories.filter(Boolean)
  // With no unknown categories, `unknown.length && …` gives 0, which the filter removes before the
  // sentences are joined; otherwise a "0" would end the message.
  const isConfirmed = await openConfirmDialog({
    i18n,
    title: t('tournaments.cockpit.rules.resetSetTitle', { set: set.label }, 'Reset the rules to “{set}”?'),
    message: [
      t(
        'tournaments.cockpit.rules.resetSetConfirm',
        { d: report.divisions, c: report.classes, e: report.events },
        'Its {d} divisions, {c} classes and {e} events, its distances and target faces take the place of the present ones, and your changes to them are lost. Sessions and archers stay.',
      ),
      unknown.length &&
        t(
          'tournaments.cockpit.rules.resetSetUnknown',
          { list: unknown.join(', ') },
          'Categories of registered archers missing from the set: {list}.',
        ),
    ]
      .filter(Boolean)
      .join(' '),
    confirmLabel: t('tournaments.cockpit.rules.resetSet', 'Reset to the rule set'),
    danger: true,
  })
  if (!isConfirmed) return
  try {
    await rulesService.resetRules(tournament.ToId, { ruleTemplate })
    toastService.success(t('tournaments.cockpit.rules.resetSetDone', 'The rules are back to the rule set.'))
  } catch (error) {
    // Scores may arrive between the preview and this request, so the refusal is handled here as
    // well. Other errors are shown as they are. Nothing is thrown on, so the refresh below follows
    // in either case.
    toastService.error(isCoded(error, 'RULES_IN_USE') ? inUse : (error as Error))
  }
  await vm.refresh(...RULE_LISTS)
}
