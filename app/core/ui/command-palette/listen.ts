import { onPageEvent } from '../../page-events'

/** Opens the palette by its key and by the button in the header. */
export function listenForPalette(open: () => void) {
  document.addEventListener('keydown', (event) => {
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'k') return
    event.preventDefault()
    open()
  })
  onPageEvent('marwen:open-command-palette', open)
}
