type Parameter = string | number | boolean | null | undefined

/** A page of Ianseo that prints something. */
export interface Printout {
  id?: string
  label?: string
  path?: string
  params?: Readonly<Record<string, Parameter | readonly Parameter[]>>
  /** The window to open it in. */
  target?: string
}

/** A part of the list of printouts: links, or the form for score cards. */
export interface PrintoutSection {
  id: string
  label: string
  type?: string
  items?: readonly Printout[]
  /** Of the form for score cards. */
  path?: string
  isBeursault?: boolean
  sessions?: readonly { order: number | string; label: string }[]
  numDistances?: number
}

/** All that a host can print of Ianseo's. */
export interface PrintoutCatalog {
  context?: { numDistances?: number }
  sections: readonly PrintoutSection[]
}

const WINDOW = 'PrintOut'

/** The address with the parameters that have a value; a list gives one for each of its items. */
export function printoutAddress({ path = '', params = {} }: Printout, given: Printout['params'] = {}): URL {
  const address = new URL(path, document.baseURI)
  for (const [name, value] of Object.entries({ ...params, ...given })) {
    if (Array.isArray(value)) for (const item of value) address.searchParams.append(name, String(item))
    else if (value !== undefined && value !== null && value !== '') address.searchParams.set(name, String(value))
  }
  return address
}

/** Opens the printout in the window that all of them share, or in one of its own. */
export function openPrintout(printout: Printout, params?: Printout['params']) {
  if (printout.path) window.open(printoutAddress(printout, params), printout.target || WINDOW)
}
