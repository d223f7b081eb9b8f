import { loadCodeReader, readCode } from './code-reader'

/** How far a scanner has got, or why it reads nothing. */
export type ScannerState = 'idle' | 'opening' | 'ready' | 'insecure' | 'unavailable' | 'blocked' | 'noReader'

/** Browsers give half as much unless they are asked, and bar codes then stay unread. */
const PICTURE = { width: { ideal: 1280 }, height: { ideal: 720 } }
const PAUSE_MILLISECONDS = 120
/** A code is still before the camera after it was read. */
const REPEAT_MILLISECONDS = 2_500
const VIBRATION_MILLISECONDS = 60

/** The camera that the user has chosen, for every scanner of the page. */
let chosen: string | undefined

interface Scanning {
  /** Shows the live picture. The scanner ends by itself once it has left the page. */
  video: HTMLVideoElement
  onState: (state: ScannerState) => void
  onCode: (text: string) => void
}

/** Reads bar codes and QR codes through the camera, until one is found or the screen goes elsewhere. */
export function createCameraScanner({ video, onState, onCode }: Scanning) {
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  let stream: MediaStream | undefined
  let cameras: MediaDeviceInfo[] = []
  /** Counts the starts: a camera that opens after its user has gone elsewhere is closed again. */
  let attempt = 0
  let last = { text: '', at: 0 }

  function close(stream?: MediaStream) {
    for (const track of stream?.getTracks() ?? []) track.stop()
  }

  function stop() {
    attempt++
    close(stream)
    stream = undefined
    video.srcObject = null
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
      const isNew = text && (text !== last.text || Date.now() - last.at > REPEAT_MILLISECONDS)
      if (isNew && own === attempt) {
        last = { text, at: Date.now() }
        navigator.vibrate?.(VIBRATION_MILLISECONDS)
        stop()
        return onCode(text)
      }
      await new Promise((go) => setTimeout(go, PAUSE_MILLISECONDS))
    }
  }

  return {
    cameras: () => cameras,
    current: () => stream?.getVideoTracks()[0]?.getSettings().deviceId,
    stop,

    /** Opens the camera on the back, or the one that was chosen, be it for another scanner. */
    async start(deviceId = chosen) {
      chosen = deviceId
      stop()
      const own = attempt
      const tell = (state: ScannerState) => own === attempt && onState(state)
      if (!navigator.mediaDevices?.getUserMedia) return tell(isSecureContext ? 'unavailable' : 'insecure')
      tell('opening')
      try {
        await loadCodeReader()
      } catch {
        return tell('noReader')
      }
      const which = deviceId ? { deviceId } : { facingMode: 'environment' }
      const opened = await navigator.mediaDevices
        .getUserMedia({ video: { ...PICTURE, ...which } })
        .catch(() => undefined)
      if (!opened) return tell('blocked')
      if (own !== attempt) return close(opened)
      stream = opened
      video.srcObject = stream
      await video.play().catch(() => {})
      cameras = (await navigator.mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'videoinput')
      tell('ready')
      read(own)
    },
  }
}
export type CameraScanner = ReturnType<typeof createCameraScanner>
