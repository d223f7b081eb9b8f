/** Markup that is safe to write into a page: every value put into it was escaped. */
export class Html {
  constructor(private readonly text: string) {}
  toString() {
    return this.text
  }
}

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

export const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (character) => ENTITIES[character]!)

function markupOf(value: unknown): string {
  if (value === null || value === undefined || value === false || value === true) return ''
  if (Array.isArray(value)) return value.map(markupOf).join('')
  return value instanceof Html ? value.toString() : escapeHtml(String(value))
}

/** Builds markup; lists are joined, and nothing stands for null, undefined, true and false. */
export function html(strings: TemplateStringsArray, ...values: unknown[]): Html {
  return new Html(strings.reduce((text, part, index) => text + markupOf(values[index - 1]) + part))
}

/** For markup that the system ships itself, such as icons. Never for anything that a user or a file gave. */
export const trustedHtml = (text: string) => new Html(text)
