import type { Drawable, DrawingNews } from './library/pdf-worker'

type Progress = (done: number) => void
type DrawingWorker = Pick<Worker, 'postMessage' | 'terminate' | 'onmessage' | 'onerror'>

const startWorker = (): DrawingWorker =>
  new Worker(new URL('./library/pdf-worker.ts', import.meta.url), { type: 'module' })

/** Draws documents in a worker of its own, one after the other, so that the page goes on meanwhile. */
export function createPdfEngine(start = startWorker) {
  let started: Promise<DrawingWorker> | undefined
  let turn: Promise<unknown> = Promise.resolve()

  /** Hears the worker until it gives what `pick` looks for. One that breaks is not kept: the next document has another. */
  const hear = <Found>(worker: DrawingWorker, pick: (news: DrawingNews) => Found | undefined) =>
    new Promise<Found>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<DrawingNews>) => {
        if ('failure' in data) reject(new Error(data.failure))
        const found = pick(data)
        if (found !== undefined) resolve(found)
      }
      worker.onerror = () => {
        started = undefined
        worker.terminate()
        reject(new Error('pdf.errors.engine'))
      }
    })

  /** Loads what draws, while the page still reads what it will draw. */
  function ensurePdfEngine() {
    if (!started) {
      const worker = start()
      started = hear(worker, (news) => ('ready' in news ? worker : undefined))
    }
    return started
  }

  async function drawNow(document: Drawable, onProgress: Progress) {
    const worker = await ensurePdfEngine()
    worker.postMessage(document)
    return hear(worker, (news) => {
      if ('done' in news) onProgress(news.done)
      return 'bytes' in news ? news.bytes : undefined
    })
  }

  return {
    ensurePdfEngine,

    draw(document: Drawable, onProgress: Progress = () => {}): Promise<Uint8Array<ArrayBuffer>> {
      const drawn = turn.then(() => drawNow(document, onProgress))
      turn = drawn.catch(() => {})
      return drawn
    },
  }
}
export type PdfEngine = ReturnType<typeof createPdfEngine>
