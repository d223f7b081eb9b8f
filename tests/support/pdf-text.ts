import { getDocument, OPS } from 'pdfjs-dist/legacy/build/pdf.mjs'

/** The texts of each page of a PDF file, in the order in which they are drawn. */
export async function textsOf(pdf: Uint8Array): Promise<string[][]> {
  const file = await getDocument({ data: pdf.slice(), verbosity: 0 }).promise
  const pages = Array.from({ length: file.numPages }, async (_, index) => {
    const { items } = await (await file.getPage(index + 1)).getTextContent()
    return items.flatMap((item) => ('str' in item && item.str.trim() ? [item.str.trim()] : []))
  })
  return Promise.all(pages)
}

/** What a PDF file's first page asks of a printer, in lines such as "setHScale 50". */
export async function stepsOf(pdf: Uint8Array): Promise<string[]> {
  const file = await getDocument({ data: pdf.slice(), verbosity: 0 }).promise
  const { fnArray, argsArray } = await (await file.getPage(1)).getOperatorList()
  const names = new Map(Object.entries(OPS).map(([name, step]) => [step, name]))
  return fnArray.map((step, index) => [names.get(step), ...(argsArray[index] ?? [])].join(' '))
}
