import { writeFileSync } from 'node:fs'
import { sum } from '../../app/core/collections'
import { code39Widths } from '../../app/core/pdf/documents/code39'
import { qrMatrix } from '../../app/core/ui/qr'

const [WIDTH, HEIGHT] = [1280, 720]
const [PAPER, INK] = [225, 25]
const SAMPLES = [0, 0.25, 0.5, 0.75]

/** Whether a point of the code is dark, in pixels from its centre. */
type Code = (x: number, y: number) => boolean

export function qrCode(text: string): Code {
  const matrix = qrMatrix(text, 'M')
  const module = Math.floor(420 / matrix.length)
  const corner = (module * matrix.length) / 2
  return (x, y) => matrix[Math.floor((y + corner) / module)]?.[Math.floor((x + corner) / module)] ?? false
}

/** As on a score card that takes half the picture. */
export function barCode(text: string): Code {
  const widths = code39Widths(`*${text}*`)
  const unit = WIDTH / 2 / sum(widths)
  const bars = widths.flatMap((width, index) => Array<boolean>(2 * width).fill(index % 2 === 0))
  return (x, y) => Math.abs(y) < 70 && (bars[Math.floor((2 * (x + WIDTH / 4)) / unit)] ?? false)
}

export interface View {
  /** In degrees. */
  tilt?: number
  /** In pixels to each side. */
  blur?: number
}

/** Each pixel as bright as its neighbours in a line together. */
function smear(picture: Uint8Array, radius: number, step: number): Uint8Array {
  const smeared = new Uint8Array(picture.length)
  for (let at = 0; at < picture.length; at++) {
    let total = 0
    for (let by = -radius; by <= radius; by++) total += picture[at + by * step] ?? PAPER
    smeared[at] = total / (2 * radius + 1)
  }
  return smeared
}

type Scene = View & { code: Code }

function photograph({ code, tilt = 0, blur = 0 }: Scene): Uint8Array {
  const [cos, sin] = [Math.cos((tilt * Math.PI) / 180), Math.sin((tilt * Math.PI) / 180)]
  const picture = new Uint8Array(WIDTH * HEIGHT)
  const isDark = (right: number, down: number) => code(right * cos + down * sin, down * cos - right * sin)
  for (let y = 0; y < HEIGHT; y++) {
    for (let x = 0; x < WIDTH; x++) {
      // A pixel that an edge runs through is grey.
      const dark = SAMPLES.filter((by) => isDark(x + by - WIDTH / 2, y - HEIGHT / 2)).length / SAMPLES.length
      picture[y * WIDTH + x] = PAPER + (INK - PAPER) * dark
    }
  }
  return blur ? smear(smear(picture, blur, 1), blur, WIDTH) : picture
}

/** A film that Chromium takes for its camera: it shows each scene for half a second, over and over. */
export function writeFilm(file: string, scenes: readonly Scene[]) {
  const colours = new Uint8Array((WIDTH * HEIGHT) / 2).fill(128)
  writeFileSync(
    file,
    Buffer.concat([
      Buffer.from(`YUV4MPEG2 W${WIDTH} H${HEIGHT} F2:1 Ip A1:1 C420jpeg\n`),
      ...scenes.flatMap((scene) => [Buffer.from('FRAME\n'), photograph(scene), colours]),
    ]),
  )
}

export const filmAsCamera = (file: string) => [
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  `--use-file-for-fake-video-capture=${file}`,
]
