import type { Translate } from '../../i18n/i18n'

/** How a question is answered. Below 0 it is none, but a heading. */
export const KINDS = { shortText: 0, longText: 1, yesOrNo: 2, choice: 3, choices: 4 } as const

const SEPARATOR = '|'

/** A question to the judges, with their answer as it is stored. */
export interface ReportQuestion {
  id: string
  type: number
  question: string
  tip: string
  /** What can be chosen. */
  options: string[]
  answer: string
}

export interface FinalReport {
  questions: ReportQuestion[]
}

/** A list where several choices are ticked. */
export type Answer = string | readonly string[]

export const isHeading = ({ type }: Pick<ReportQuestion, 'type'>) => type < 0
export const hasOptions = (type: number) => type === KINDS.choice || type === KINDS.choices
export const partsOf = (text: string) => text.split(SEPARATOR).filter(Boolean)

/** An answer as it is stored. A lone dash says that there is none. */
export function storedAnswer(type: number, answer: Answer): string {
  if (type !== KINDS.choices) return answer === '-' ? '' : String(answer ?? '')
  const chosen = [answer].flat().flatMap((text) => String(text ?? '').split(SEPARATOR))
  return chosen
    .map((text) => text.trim())
    .filter(Boolean)
    .join(SEPARATOR)
}

/** An answer as people read it; empty where there is none. */
export function answerText({ type, answer }: Pick<ReportQuestion, 'type' | 'answer'>, t: Translate): string {
  if (type === KINDS.choices) return partsOf(answer).join(', ')
  if (type !== KINDS.yesOrNo) return answer
  return { 1: t('finalReport.yes', 'Yes'), 0: t('finalReport.no', 'No') }[answer] ?? ''
}
