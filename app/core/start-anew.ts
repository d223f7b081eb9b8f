import { sendPageEvent } from './page-events'

/** Opens the page anew once ids mean others: what it still has to save, and which competition it works on, it knows by them. */
export function startAnew() {
  sendPageEvent('marwen:database-replaced')
  location.reload()
}
