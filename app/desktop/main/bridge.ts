import { connectToHost } from './host-connection'

/** The host puts this script before the page's own, with the groups and methods that it offers. */
const script = document.querySelector<HTMLScriptElement>('script[data-desktop-api]')!

window.desktopAPI = connectToHost(
  JSON.parse(script.dataset.desktopApi!),
  () => new WebSocket(`ws://${location.host}/bridge`),
)
window.__MARWEN_RUNTIME__ = 'desktop'
