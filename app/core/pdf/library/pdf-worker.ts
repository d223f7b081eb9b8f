import { messageOf } from '../../errors'
import type { DocumentDescription } from '../description'
import { drawDocument } from './draw-document'

/** What the worker tells the page: that it can draw, how far it is, and how it ended. */
export type DrawingNews = { ready: true } | { done: number } | { bytes: Uint8Array<ArrayBuffer> } | { failure: string }

const tell = (news: DrawingNews, moved: Transferable[] = []) => self.postMessage(news, { transfer: moved })

self.onmessage = async ({ data }: MessageEvent<DocumentDescription>) => {
  let told = 0
  try {
    const bytes = await drawDocument(data, (done) => {
      if (done - told < 0.01) return
      told = done
      tell({ done })
    })
    tell({ bytes }, [bytes.buffer])
  } catch (error) {
    tell({ failure: messageOf(error) })
  }
}
tell({ ready: true })
