/*
 * Shows the questions of the final report in sections and passes what is answered to the view
 * model. render builds the page once, with its buttons and a container for the questions; bind
 * then listens there and redraws that container alone whenever the data or the pending saves
 * change. Each question's id stands in the data-key of its list item, by which an event finds its
 * way back to the question. Answers not stored yet are drawn as if they were, and those held up
 * are listed below their field.
 */
import './final-report.css'
import printIcon from 'lucide-static/icons/printer.svg?raw'
import { answerText, isHeading, KINDS, partsOf, type ReportQuestion } from '../../core/engine/final-report/questions'
import type { Save } from '../../core/services/save'
import { competitionPage } from '../../core/ui/competition-page'
import { find, on, redraw } from '../../core/ui/dom'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { heldUp, renderUnsaved } from '../../core/ui/unsaved/unsaved-list'
import type { FinalReportViewModel } from './final-report.vm'

export { createFinalReportViewModel as createViewModel } from './final-report.vm'

/**
 * Stands for the empty value of a select, by which an answer can also be taken back.
 */
const NO_ANSWER = '—'

/** The questions under each heading; what comes before the first one has none. */
function sectionsOf(questions: readonly ReportQuestion[]) {
  // Questions q1, H1, q2, H2, with H as headings, give three sections: q1 without a heading, H1
  // with q2, and H2 with no questions. Only the first section can lack a heading.
  const sections: { heading?: ReportQuestion; questions: ReportQuestion[] }[] = []
  for (const question of questions) {
    if (isHeading(question)) sections.push({ heading: question, questions: [] })
    else if (sections.length) sections.at(-1)!.questions.push(question)
    else sections.push({ questions: [question] })
  }
  return sections
}

function renderField({ id, type, options, answer }: ReportQuestion, { i18n, mayWrite }: FinalReportViewModel): Html {
  const { t } = i18n
  // The field has no label element of its own. It is named by the two paragraphs of
  // renderQuestion, so the ids there must keep this form.
  const named = html`aria-labelledby="question-${id}" aria-describedby="tip-${id}"`
  const writes = html`data-lock-write ${!mayWrite && html`disabled`}`
  // The choice is matched by its exact value. An answer that equals none of them marks no option,
  // and the browser then shows the first one, the dash.
  const select = (choices: readonly (readonly [value: string, label: string])[]) => html`
    <select class="mw-input" name="choice" ${named} ${writes}>
      <option value="">${NO_ANSWER}</option>
      ${choices.map(([value, label]) => html`<option value="${value}" ${value === answer && html`selected`}>${label}</option>`)}
    </select>`

  if (type === KINDS.shortText)
    return html`<input class="mw-input" name="text" value="${answer}" autocomplete="off" ${named} ${writes}>`
  if (type === KINDS.longText)
    return html`<textarea class="mw-input" name="text" rows="3" ${named} ${writes}>${answer}</textarea>`
  if (type === KINDS.choice) return select(options.map((option) => [option, option]))
  if (type === KINDS.yesOrNo) {
    // The answer is kept as 0 or 1, so it does not depend on the language in which it was given.
    return select([
      ['0', t('finalReport.no', 'No')],
      ['1', t('finalReport.yes', 'Yes')],
    ])
  }
  // A kind that is not known here keeps its question and tip but gets no field.
  if (type !== KINDS.choices) return html``
  // One text holds all ticked options. They are compared without surrounding blanks, while the
  // value of each box keeps the option as it was defined.
  const ticked = partsOf(answer)
  return html`
    <div class="report-choices" role="group" ${named}>
      ${options.map((option) => html`<label class="mw-check"><input type="checkbox" name="choices" value="${option}" ${ticked.includes(option.trim()) && html`checked`} ${writes}><span>${option}</span></label>`)}
    </div>`
}

function renderQuestion(question: ReportQuestion, vm: FinalReportViewModel): Html {
  const { id, type, tip } = question
  // A save can carry answers to several questions, so each question picks those saves that contain
  // its own id. The default covers a save without answers.
  const held = heldUp(vm.saves()).filter(({ args: [, { answers = {} }] }) => Object.hasOwn(answers, id))
  const wordsOf = (answer: unknown) => answerText({ type, answer: String(answer) }, vm.i18n.t)
  return html`
    <li class="report-question" data-key="${id}">
      <div>
        <p id="question-${id}"><b>${id}</b> ${question.question}</p>
        <p class="mw-field__hint" id="tip-${id}">${tip}</p>
      </div>
      <div>
        ${renderField(question, vm)}
        ${held.length > 0 && renderUnsaved(held as readonly Save[], vm.i18n, wordsOf)}
      </div>
    </li>`
}

function renderContent(vm: FinalReportViewModel): Html {
  // Taken with the unsaved answers laid over the stored ones; drawn from the state alone, a redraw
  // would put back the old answer while a save is under way.
  const questions = vm.questions()
  if (!questions.length) {
    const title = vm.i18n.t(
      'finalReport.empty',
      'No final report question in this database for this kind of tournament.',
    )
    return emptyState({ icon: renderIcon('final-report'), title })
  }
  // The empty key can serve only one section, which is enough, as only the first may be without a
  // heading.
  return html`${sectionsOf(questions).map(
    ({ heading, questions }) => html`
      <section class="mw-card mw-card--flush" data-key="${heading?.id ?? ''}">
        ${heading && html`<header class="mw-card__header"><h2 class="mw-card__title">${heading.id} · ${heading.question}</h2></header>`}
        <ul>${questions.map((question) => renderQuestion(question, vm))}</ul>
      </section>`,
  )}`
}

export function render(vm: FinalReportViewModel): Html {
  const { t } = vm.i18n
  const isEmpty = !vm.state.questions.length && html`disabled`
  return competitionPage(
    vm,
    {
      title: t('finalReport.title', 'Final report'),
      lead: t(
        'finalReport.lead',
        'The questions of the final report kept in the Ianseo database (Ianseo ships the Italian federation’s report). For the FFTA judges’ report, use the collaborative report in Pellick.',
      ),
      phase: 'finalReport',
      actions: html`
        ${vm.mayWrite && html`<button class="mw-btn mw-btn--primary" type="button" data-role="save" data-lock-write ${isEmpty}>${t('finalReport.save', 'Save')}</button>`}
        <button class="mw-btn mw-btn--secondary" type="button" data-role="print" ${isEmpty}>${icon(printIcon)}${t('finalReport.print', 'Print')}</button>`,
    },
    html`<div class="mw-stack" data-role="questions">${renderContent(vm)}</div>`,
  )
}

export function bind(container: HTMLElement, vm: FinalReportViewModel) {
  const { saveService } = vm
  const content = find(container, 'questions')
  // Looked up anew for each event, so the question carries the latest answer given here. That
  // answer is what the next one claims to replace.
  const questionOf = (field: Element) => {
    const id = field.closest<HTMLElement>('li')!.dataset.key
    return vm.questions().find((question) => question.id === id)!
  }

  // What a text replaces is what its user has seen there, whatever was read while he typed.
  on(content, 'input', '[name=text]', (field) => vm.type(questionOf(field), field.value, field.defaultValue))
  // Typing only keeps a draft; leaving the changed field saves it.
  on(content, 'change', '[name=text]', (field) => vm.answer(questionOf(field), field.value, field.defaultValue))
  on(content, 'change', '[name=choice]', (field) => {
    const question = questionOf(field)
    vm.answer(question, field.value, question.answer)
  })
  on(content, 'change', '[name=choices]', (field) => {
    const question = questionOf(field)
    // The whole group is read again, since an answer replaces the full set and not a single tick.
    // Unticking the last box gives an empty list.
    const ticked = field.closest('[role=group]')!.querySelectorAll<HTMLInputElement>(':checked')
    vm.answer(
      question,
      Array.from(ticked, ({ value }) => value),
      question.answer,
    )
  })
  on(content, 'click', '[data-retry]', ({ dataset }) => saveService.retry(dataset.retry))
  on(content, 'click', '[data-drop]', ({ dataset }) => saveService.drop(dataset.drop))
  // These buttons stand in the page header, outside the redrawn content, so they are listened to
  // on the container.
  on(container, 'click', '[data-role=save]', vm.save)
  on(container, 'click', '[data-role=print]', vm.print)

  const draw = () => redraw(content, renderContent(vm))
  vm.onChange(container, draw)
  vm.follow(container)
  // What was refused stays on the screen until its user decides.
  saveService.onChange(container, draw)
}
