/*
 * Boots the application into the element with the id app. When booting fails, it logs the error,
 * calls startAgainIfUnattended and then puts the reason on the page, if that element exists.
 */
import './styles/index.css'
import { bootApplication } from './app/bootstrap/boot-application'
import { startAgainIfUnattended } from './app/bootstrap/unattended'
import { html } from './core/ui/html'

const MOUNT_ELEMENT_ID = 'app'

bootApplication({ mountElementId: MOUNT_ELEMENT_ID }).catch((error: unknown) => {
  console.error('Marwen boot failed.', error)
  startAgainIfUnattended()
  const mountElement = document.getElementById(MOUNT_ELEMENT_ID)
  if (!mountElement) return
  // Only some browsers begin the stack with the message.
  const stack = (error instanceof Error && error.stack) || ''
  // A thrown string has no stack, so the reason is the string and a line break.
  const reason = stack.startsWith(String(error)) ? stack : `${error}\n${stack}`
  mountElement.innerHTML = html`
    <section class="app-shell-error">
      <h1>Marwen shell boot failed</h1>
      <pre>${reason}</pre>
    </section>`.toString()
})
