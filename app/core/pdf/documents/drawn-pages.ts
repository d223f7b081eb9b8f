import { type Block, type DocumentDescription, documentInfo, type Orientation } from '../description'
import type { Branding } from '../pictures'
import { type Kit, kit } from './drawing-kit'

/** Draws one page. What the kit lacks goes straight into the page's blocks. */
export type DrawnPage = (form: Kit, nodes: Block[]) => void

interface Look {
  branding?: Branding
  pageOrientation?: Orientation
}

/** Pages on which everything has its place. */
export const drawnDocument = (
  title: string,
  pages: readonly DrawnPage[],
  { branding = {}, pageOrientation = 'portrait' }: Look = {},
): DocumentDescription => ({
  info: documentInfo(title),
  pageSize: 'A4',
  pageOrientation,
  pageMargins: [0, 0, 0, 0],
  defaultStyle: { fontSize: 9 },
  images: Object.fromEntries(Object.entries(branding).map(([name, { uri }]) => [name, uri])),
  content: pages.flatMap((draw, page) => {
    const nodes: Block[] = [{ text: '', ...(page && { pageBreak: 'before' as const }) }]
    draw(kit(nodes, { showTemplate: true, showData: true }), nodes)
    return nodes
  }),
})
