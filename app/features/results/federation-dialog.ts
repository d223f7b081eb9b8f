/*
 * Runs the dialog that checks the results for the federation and then downloads their file.
 * Opening it saves the arrows and starts a first check without a level; the answer is kept as the
 * report, which decides what is shown, which level is selected and whether the button is open.
 * Choosing another level checks again, and submitting exports at the selected level and closes the
 * dialog. The render functions turn a report into warnings and lists and leave out those that have
 * nothing to tell. Failures of both steps pass through one wrapper that writes them into the
 * dialog.
 */
import { groupBy } from '../../core/collections'
import { fewNames } from '../../core/engine/names'
import { FEDERATION_LEVELS, type FederationLevel, levelNamed } from '../../core/engine/publication/federation-levels'
import type { FederationReport, LeftOutReason, UnplacedReason } from '../../core/engine/publication/federation-report'
import { isCoded } from '../../core/errors'
import { failureText } from '../../core/i18n/failures'
import type { Translator } from '../../core/i18n/i18n'
import type { Save } from '../../core/services/save'
import { find, on, redraw } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { ask } from '../../core/ui/modal/dialogs'
import { saveFile } from '../../core/ui/save-file'
import type { ResultsViewModel } from './results.vm'

/**
 * The Record type demands a text for each level, so a level added to the type without one here
 * does not compile.
 */
const levelTexts = ({ t }: Translator): Record<FederationLevel, string> => ({
  S: t('results.ffta.levelOptions.S', 'Qualifying competition'),
  SP: t('results.ffta.levelOptions.SP', 'Qualifying competition, para archers'),
  D: t('results.ffta.levelOptions.D', 'Departmental championship'),
  R: t('results.ffta.levelOptions.R', 'Regional championship'),
  N: t('results.ffta.levelOptions.N', 'National championship'),
  E: t('results.ffta.levelOptions.E', 'European championship'),
  M: t('results.ffta.levelOptions.M', 'World championship'),
  O: t('results.ffta.levelOptions.O', 'Olympic or Paralympic Games'),
})

/**
 * The order of the keys is the order in which renderReasons shows the groups: moving a line here
 * moves it in the dialog.
 */
const leftOutTexts = ({ t }: Translator): Record<LeftOutReason, string> => ({
  noScore: t('results.ffta.leftOut.noScore', 'No score is entered'),
  noClub: t('results.ffta.leftOut.noClub', 'No club'),
  noDivision: t('results.ffta.leftOut.noDivision', 'A division that the competition does not have'),
  noFace: t('results.ffta.leftOut.noFace', 'No target face'),
  noDistance: t('results.ffta.leftOut.noDistance', 'No session, or no distance for the category'),
  twice: t('results.ffta.leftOut.twice', 'Registered twice in one session'),
  invalidResult: t('results.ffta.leftOut.invalidResult', 'Did not start, or disqualified'),
  beginner: t('results.ffta.leftOut.beginner', 'A class for beginners, which the federation does not rank'),
  para: t('results.ffta.leftOut.para', 'Para archers, whose file is made at their own level'),
  notPara: t('results.ffta.leftOut.notPara', 'No para archers: their file is made at the other level'),
})

/**
 * These archers are in the file all the same; what they lack is a place. As above, the order of
 * the keys is the order on the screen.
 */
const unplacedTexts = ({ t }: Translator): Record<UnplacedReason, string> => ({
  secondStart: t('results.ffta.unplaced.secondStart', 'A further start in the same category'),
  mayNotShoot: t('results.ffta.unplaced.mayNotShoot', 'May not shoot, by the status of the registration'),
  noEvent: t('results.ffta.unplaced.noEvent', 'In no individual event'),
  unranked: t('results.ffta.unplaced.unranked', 'Not ranked in the event'),
  disqualified: t('results.ffta.unplaced.disqualified', 'Disqualified in the finals: no final place'),
})

/** As many names as a glance takes in stand open. */
const FEW = 10

/** What would go out wrong now. */
const renderWarning = (text: string, names: string, hint?: string) =>
  names &&
  html`
    <div class="mw-alert mw-alert--warning">
      <div>
        <p><strong>${text}</strong></p>
        <p>${names}</p>
        ${hint && html`<p>${hint}</p>`}
      </div>
    </div>`

/** Archers who are in the file, and what somebody has to know of them. */
const renderKnown = (title: string, names: readonly string[], hint: string) =>
  names.length > 0 &&
  html`
    <section>
      <h3>${title}</h3>
      <p>${names.join(', ')}</p>
      <p class="mw-field__hint">${hint}</p>
    </section>`

/** The archers by their reasons, in the order of these. */
function renderReasons<Reason extends string>(
  title: string,
  archers: readonly { name: string; reason: Reason }[],
  texts: Readonly<Record<Reason, string>>,
): Html | false {
  // With A for noClub, B for noScore and C for noClub, the groups are noClub with A and C, and
  // noScore with B. The texts set the order, so noScore is drawn first. Reasons that nobody has
  // are dropped, and without archers the result is false instead of an empty section. Ten names
  // start unfolded, eleven start folded.
  const groups = groupBy(archers, ({ reason }) => reason)
  const reasons = (Object.keys(texts) as Reason[]).filter((reason) => groups.has(reason))
  if (!reasons.length) return false
  return html`
    <section>
      <h3>${title}</h3>
      ${reasons.map((reason) => {
        const names = groups.get(reason)!.map(({ name }) => name)
        const fold = { id: `federation-${reason}`, title: texts[reason], note: String(names.length) }
        return foldOut({ ...fold, isOpen: names.length <= FEW }, html`<p>${names.join(', ')}</p>`)
      })}
    </section>`
}

function renderReport(report: FederationReport, unsaved: readonly Save[], i18n: Translator): Html {
  const { t } = i18n
  const { exported, unfinished, openEvents, leftOut, unplaced, withoutLicence, opposed } = report
  // Five lists have to be empty, and somebody has to be in the file, before the report may say
  // that nobody is missing. Archers without a licence and those opposed to publication do not
  // count here: they are in the file, and their sections are notes. An empty file with five empty
  // lists is therefore not whole.
  const isWhole = exported > 0 && ![unsaved, unfinished, openEvents, leftOut, unplaced].some(({ length }) => length)
  return html`
    <p><strong>${t('results.ffta.exported', { n: exported }, '{n} {n|archer is|archers are} in the file.')}</strong> ${isWhole && t('results.ffta.isWhole', 'Nobody is missing, and everybody has a place.')}</p>
    ${renderWarning(
      t('results.ffta.unsaved', 'These changes are not saved yet. The file would go out without them:'),
      fewNames(unsaved.map(({ label }) => label)),
    )}
    ${renderWarning(
      t(
        'results.ffta.unfinished',
        'Arrows of these archers are not entered. As it is, they would be reported with too few points:',
      ),
      fewNames(unfinished),
    )}
    ${renderWarning(
      t(
        'results.ffta.open',
        'These events have matches to come. As it is, their archers would be reported with their qualification place as the final one:',
      ),
      openEvents.join(', '),
      t('results.ffta.openHint', 'Where no matches are shot, that is right.'),
    )}
    ${renderReasons(t('results.ffta.leftOutTitle', 'Not in the file'), leftOut, leftOutTexts(i18n))}
    ${renderReasons(t('results.ffta.unplacedTitle', 'In the file without a place'), unplaced, unplacedTexts(i18n))}
    ${renderKnown(
      t('results.ffta.withoutLicence', 'In the file without a French licence'),
      withoutLicence,
      t(
        'results.ffta.withoutLicenceHint',
        'The federation credits these results to nobody. For archers of other countries, that is right.',
      ),
    )}
    ${renderKnown(
      t('results.ffta.opposed', 'Opposed to the publication of results'),
      opposed,
      t(
        'results.ffta.opposedHint',
        'The federation ranks by names, and gets theirs, too. Tell it that they are not to be published.',
      ),
    )}`
}

/** Tells who is missing in the federation's file before it is made, at whichever level the organiser chooses. */
export async function openFederationExport(vm: ResultsViewModel) {
  const { i18n, tournamentId, publication } = vm
  const { t } = i18n
  const missingJudge = t(
    'fftaExport.errors.missingResponsibleJudge',
    'A responsible judge is required to export FFTA results.',
  )
  // Stands in place of the report when the check finds no responsible judge. Its sentence is also
  // used when a step fails with the code for that.
  const wayToJudges = html`
    <div class="mw-alert mw-alert--danger">
      <p>${missingJudge}</p>
      <a class="mw-btn mw-btn--secondary" href="#/tournament?view=officials">${t('results.ffta.nameJudge', 'Name the judge')}</a>
    </div>`
  const levels = levelTexts(i18n)
  // The file has all that was typed on the way here.
  vm.saveArrows()

  // Select and button start disabled, as nothing is known before the first check is through. That
  // check sets the level and opens them.
  await ask(
    {
      i18n,
      title: t('results.actions.exportFftaText', 'FFTA results file (TXT)'),
      className: 'federation-export',
      body: html`
        <label class="mw-field">
          <span class="mw-field__label">${t('results.ffta.level', 'Level of the competition')}</span>
          <select class="mw-input" data-role="level" disabled>
            ${FEDERATION_LEVELS.map((level) => html`<option value="${level}">${level} · ${levels[level]}</option>`)}
          </select>
        </label>
        <div class="federation-export__report" data-role="report" aria-live="polite"><p class="mw-muted">${t('results.ffta.checking', 'Looking for whoever is missing…')}</p></div>
        <p class="mw-field__error" data-role="problem" role="alert"></p>`,
      action: html`<button class="mw-btn mw-btn--primary" data-role="export" disabled>${t('results.ffta.export', 'Download the file')}</button>`,
      initialFocus: '[role=dialog]',
    },
    (modal, close) => {
      const [shown, problem] = [find(modal, 'report'), find(modal, 'problem')]
      const button = find<HTMLButtonElement>(modal, 'export')
      const level = find<HTMLSelectElement>(modal, 'level')
      /** Counts the questions: the user may have chosen another level before the answer comes. */
      let asked = 0

      /** Keeps the dialog, and says why, when it fails. */
      async function run(work: () => Promise<unknown>) {
        // The last message goes first, so that it does not stand over a new attempt. Errors end in
        // this function: whoever awaits it goes on after a failure, too, and has to tell from its
        // own state whether the work was done.
        problem.textContent = ''
        try {
          await work()
        } catch (error) {
          problem.textContent = isCoded(error, 'MISSING_RESPONSIBLE_JUDGE') ? missingJudge : failureText(error, i18n)
          problem.scrollIntoView({ block: 'nearest' })
        }
      }

      // Holds the last answer that counted. It is undefined until a check succeeds, and submitting
      // then checks again instead of exporting.
      let report: FederationReport | undefined

      /** Without a level, the store knows the usual one. Where nobody answers, the level that was looked at stays. */
      async function check(lev?: FederationLevel) {
        const question = ++asked
        button.disabled = true
        await run(async () => {
          const answer = await vm.saveService.stored(() => publication.checkFftaResults(tournamentId, { lev }))
          // Answers may come in another order than their questions. If R is chosen and then N,
          // they are questions 2 and 3 after the first check; when the answer for R comes last, 2
          // is no longer equal to asked, and the report for N stays. A failed check does not get
          // here and leaves the earlier report as it was.
          if (question === asked) report = answer
        })
        // The newer question has closed the button and will open it itself; going on here would
        // open it too early.
        if (question !== asked) return
        // No check has succeeded so far. The open button is the way to try again, as submitting
        // without a report calls check.
        if (!report) {
          shown.replaceChildren()
          button.disabled = false
          return
        }
        const { hasResponsibleJudge, exported } = report
        // The list of saves is read at the moment of drawing, so the warning names what is unsaved
        // then, not what was when the question was asked.
        redraw(shown, hasResponsibleJudge ? renderReport(report, vm.saveService.list(), i18n) : wayToJudges)
        // After the first check this selects the level that the answer names. After a failed one
        // it puts the select back to the level whose report is still shown, so that the two agree.
        level.value = report.level
        level.disabled = !hasResponsibleJudge
        // With nobody in the file there is nothing to download, but the select stays open, as
        // another level may have archers.
        button.disabled = !hasResponsibleJudge || !exported
        // The first check moves the focus to the button, which could not take it while disabled.
        // After a choice of level it stays where the user is.
        if (lev === undefined) button.focus()
      }

      on(modal, 'change', '[data-role=level]', () => check(levelNamed(level.value)))
      on(modal, 'submit', 'form', async (_form, event) => {
        event.preventDefault()
        // The busy mark keeps a second submit from making the file twice while the first is under
        // way.
        if (button.ariaBusy || button.disabled) return
        if (!report) return check()
        button.ariaBusy = 'true'
        // Closing comes last inside the wrapper: if the export or the saving throws, the dialog
        // stays open with the message, and the busy mark is taken away below for another try.
        await run(async () => {
          const lev = level.value
          const file = await vm.saveService.stored(() => publication.exportFftaResults(tournamentId, { lev }))
          saveFile(file, t('results.feedback.exportDone', 'Export completed.'))
          close('confirm')
        })
        button.ariaBusy = null
      })
      check()
    },
  )
}
