import { startAnew } from '../../core/start-anew'
import { connectToHost } from './host-connection'
import { START_ANEW } from './messages'

/** The host puts this script before the page's own, with the groups and methods that it offers. */
const { desktopApi, generation } = document.querySelector<HTMLScriptElement>('script[data-desktop-api]')!.dataset

function openSocket() {
  const socket = new WebSocket(`ws://${location.host}/bridge?generation=${generation}`)
  socket.addEventListener('close', ({ code }) => code === START_ANEW && startAnew())
  return socket
}

window.desktopAPI = connectToHost(JSON.parse(desktopApi!), openSocket)
window.__MARWEN_RUNTIME__ = 'desktop'
