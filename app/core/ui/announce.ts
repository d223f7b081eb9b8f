let region: HTMLElement | undefined

/** Tells a screen reader what everybody else can see. */
export function announce(text: string) {
  if (!region?.isConnected) {
    region = document.createElement('p')
    region.className = 'mw-visually-hidden'
    region.role = 'status'
    document.body.append(region)
  }
  region.textContent = text
}
