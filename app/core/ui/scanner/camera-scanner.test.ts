/*
 * Plays a film of codes to a page as its camera and expects the scanner to read every one. The
 * film is written before the test, a scene for each code in each view. The scanner stops at each
 * code it finds, so the page's script starts it again and gathers the texts in `codes`, which the
 * test polls.
 */
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { barCode, filmAsCamera, qrCode, type View, writeFilm } from '../../../../tests/support/film'
import { useFolder } from '../../../../tests/support/folder'
import { usePage } from '../../../../tests/support/page'
import { targetRequestPayload } from '../../engine/devices/device-codes'
import { scorekeeperQrPayload } from '../../engine/devices/scorekeeper-qr'

const SERVER = { serverUrl: 'https://scores.example/ianseo', tourCode: 'CUP26', pin: '1234' }
const VIEWS: View[] = [{}, { tilt: 8 }, { blur: 1 }, { tilt: -5, blur: 1 }]

/** Every kind of code that Marwen and Ianseo print or show, with a number that tells one from the next. */
const cardCode = (n: number) => `612345A-CL-S1F-${n}`
/**
 * `n` is 1 to 4, one for each view, so a text that stays missing also tells which view was not
 * read.
 */
const shownCodes = (n: number) => [
  scorekeeperQrPayload({ ...SERVER, session: 1, distance: n, target: 12 }),
  targetRequestPayload('CUP26', n),
  `${2 * n}-0-CLS1F`,
  `AB1${n}`,
  `https://marwen.example/#/zedazire?tournamentId=${n}`,
]
/**
 * Four views of six codes make 24 texts, numbered as the scenes below are.
 */
const texts = VIEWS.flatMap((_, n) => [cardCode(n + 1), ...shownCodes(n + 1)])

const file = join(useFolder(), 'film.y4m')
beforeAll(() => {
  const scenes = VIEWS.flatMap((view, n) =>
    [barCode(cardCode(n + 1)), ...shownCodes(n + 1).map(qrCode)].map((code) => ({ code, ...view })),
  )
  writeFilm(file, scenes)
})

const { openPage } = usePage(
  `import { createCameraScanner } from '/core/ui/scanner/camera-scanner.ts'
  document.body.innerHTML = '<video muted playsinline></video>'
  window.codes = []
  window.states = []
  const scanner = createCameraScanner({
    video: document.querySelector('video'),
    onState: (state) => states.push(state),
    onCode(text) { codes.push(text); scanner.start() },
  })
  window.scan = async () => {
    // While somebody else looks on, the film does not begin anew with each scan.
    window.onlooker = await navigator.mediaDevices.getUserMedia({ video: { width: 1280, height: 720 } })
    scanner.start()
  }`,
  filmAsCamera(file),
)

// Repeats and order do not count, but a single misread text makes the lists differ for good.
test('reads each code upright, tilted and blurred, and nothing that is none', async () => {
  const page = await openPage()
  await page.evaluate('scan()')
  const found = async () => [...new Set(await page.evaluate<string[]>('codes'))].sort()
  await expect.poll(found, { timeout: 160_000 }).toEqual(texts.toSorted())
  expect(await page.evaluate('states')).toContain('ready')
})
