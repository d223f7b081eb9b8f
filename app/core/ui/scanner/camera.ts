/** Why there is no picture. */
export type CameraProblem = 'insecure' | 'unavailable' | 'blocked'

/** The camera that the user has chosen, for all of the page. */
let chosen: string | undefined

const close = (stream?: MediaStream) => {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

/** What keeps this page from any camera, before anybody is asked for it. */
export function cameraProblem(): CameraProblem | undefined {
  if ('mediaDevices' in navigator) return undefined
  return isSecureContext ? 'unavailable' : 'insecure'
}

/** Shows the live picture of a camera, as large as `size` where it can. */
export function createCamera(video: HTMLVideoElement, size: { width: number; height: number }) {
  let stream: MediaStream | undefined
  let cameras: MediaDeviceInfo[] = []
  /** Counts the starts: a camera that opens after its user has gone elsewhere is closed again. */
  let attempt = 0

  const settings = () => stream?.getVideoTracks()[0]?.getSettings()

  function stop() {
    attempt++
    close(stream)
    stream = undefined
    video.srcObject = null
  }

  return {
    cameras: () => cameras,
    current: () => settings()?.deviceId,
    /** Whether it looks away from whoever holds the device. */
    looksAway: () => settings()?.facingMode === 'environment',
    isOpen: () => stream !== undefined,
    stop,

    /** Opens the camera on the back, or the one that was chosen. Answers nothing once it was stopped meanwhile. */
    async open(deviceId = chosen): Promise<'ready' | 'blocked' | undefined> {
      chosen = deviceId
      stop()
      const own = attempt
      const which = deviceId ? { deviceId } : { facingMode: 'environment' }
      const wanted = { width: { ideal: size.width }, height: { ideal: size.height }, ...which }
      const opened = await navigator.mediaDevices.getUserMedia({ video: wanted }).catch(() => undefined)
      if (own !== attempt) return void close(opened)
      if (!opened) return 'blocked'
      stream = opened
      video.srcObject = stream
      await video.play().catch(() => {})
      cameras = (await navigator.mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'videoinput')
      return own === attempt ? 'ready' : undefined
    },
  }
}
export type Camera = ReturnType<typeof createCamera>
