/*
 * Weighs the desktop edition's database calls against a bare WebSocket. Both sides make 1,000
 * round trips from the same page, one after the other, so the ratio shows what the bridge and its
 * query add. The socket is opened once, before the timing, and stays on the window for the
 * baseline to find.
 */
import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll } from 'vitest'
import { useEdition } from '../journeys/support/edition'
import { benchRatio } from './support/ratio'

const { openPage } = useEdition('desktop')
let echoServer: ChildProcess
let page: Page

beforeAll(async () => {
  page = await openPage()
  // A process of its own, as the desktop host is one.
  echoServer = fork('tests/bench/support/echo-server.ts', { execArgv: ['--import', 'tsx'] })
  // The child's first message is its port, which the page needs to connect.
  const [port] = await once(echoServer, 'message')
  await page.evaluate(async (port) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}`)
    socket.binaryType = 'arraybuffer'
    await new Promise((resolve) => socket.addEventListener('open', resolve))
    Object.assign(window, { echoSocket: socket })
  }, port)
})
afterAll(() => {
  echoServer.kill()
})

benchRatio('1,000 queries from the page, against as many messages echoed over a bare socket', {
  atMost: 1.5,
  work: () =>
    page.evaluate(async () => {
      for (let i = 0; i < 1000; i++) await window.desktopAPI!.db.query('SELECT * FROM Phases WHERE PhId = ?', [1])
    }),
  baseline: () =>
    page.evaluate(async () => {
      const { echoSocket } = window as unknown as { echoSocket: WebSocket }
      const message = new Uint8Array(60)
      for (let i = 0; i < 1000; i++) {
        await new Promise((resolve) => {
          // Replaces the handler of the round before, so an echo settles the promise of its own
          // message.
          echoSocket.onmessage = resolve
          echoSocket.send(message)
        })
      }
    }),
})
