import { type CameraProblem, cameraProblem, createCamera } from './camera'
import { loadCodeReader, readCode } from './code-reader'

/** How far a scanner has got, or why it reads nothing. */
export type ScannerState = 'idle' | 'opening' | 'ready' | 'noReader' | CameraProblem

/** Browsers give half as much unless they are asked, and bar codes then stay unread. */
const PICTURE = { width: 1280, height: 720 }
const PAUSE_MILLISECONDS = 120
/** A code is still before the camera after it was read. */
const REPEAT_MILLISECONDS = 2_500
const REPEAT_AT_GATES_MILLISECONDS = 4_000
const VIBRATION_MILLISECONDS = 60

interface Scanning {
  /** Shows the live picture. The scanner ends by itself once it has left the page. */
  video: HTMLVideoElement
  onState: (state: ScannerState) => void
  onCode: (text: string) => void
  /** Reads one code after the other, as at a gate. Its caller says what became of each. */
  goesOn?: boolean
}

/** Reads bar codes and QR codes through the camera, until one is found or the screen goes elsewhere. */
export function createCameraScanner({ video, onState, onCode, goesOn = false }: Scanning) {
  const camera = createCamera(video, PICTURE)
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  const pause = goesOn ? REPEAT_AT_GATES_MILLISECONDS : REPEAT_MILLISECONDS
  /** Counts the starts, so that each one ends with the next. */
  let attempt = 0
  let last = { text: '', at: 0 }

  function stop() {
    attempt++
    camera.stop()
  }

  function takePicture(): ImageData | undefined {
    const { videoWidth: width, videoHeight: height } = video
    if (!width || video.readyState < video.HAVE_CURRENT_DATA) return undefined
    Object.assign(canvas, { width, height })
    context.drawImage(video, 0, 0)
    return context.getImageData(0, 0, width, height)
  }

  async function read(own: number) {
    while (own === attempt) {
      if (!video.isConnected) return stop()
      const picture = takePicture()
      const text = picture && (await readCode(picture))
      const isNew = text && (text !== last.text || Date.now() - last.at > pause)
      if (isNew && own === attempt) {
        last = { text, at: Date.now() }
        if (!goesOn) {
          navigator.vibrate?.(VIBRATION_MILLISECONDS)
          stop()
        }
        onCode(text)
      }
      await new Promise((go) => setTimeout(go, PAUSE_MILLISECONDS))
    }
  }

  return {
    cameras: camera.cameras,
    current: camera.current,
    stop,

    /** Opens the camera on the back, or the one that was chosen, be it for another scanner. */
    async start(deviceId?: string) {
      stop()
      const own = attempt
      const tell = (state: ScannerState) => own === attempt && onState(state)
      const problem = cameraProblem()
      if (problem) return tell(problem)
      tell('opening')
      try {
        await loadCodeReader()
      } catch {
        return tell('noReader')
      }
      const state = own === attempt && (await camera.open(deviceId))
      if (!state) return
      tell(state)
      if (state === 'ready') read(own)
    },
  }
}
export type CameraScanner = ReturnType<typeof createCameraScanner>
