import { messageOf } from '../../errors'
import type { DocumentDescription } from '../description'
import { buildScoreCardsDocument } from '../documents/score-cards/score-cards'
import type { ScoreCardContext } from '../score-card-context'
import { drawDocument } from './draw-document'

/** A document; or what score cards are made of, since to describe hundreds of them would hold up the page. */
export type Drawable = DocumentDescription | { scoreCards: ScoreCardContext }

/** What the worker tells the page: that it can draw, how far it is, and how it ended. */
export type DrawingNews = { ready: true } | { done: number } | { bytes: Uint8Array<ArrayBuffer> } | { failure: string }

const tell = (news: DrawingNews, moved: Transferable[] = []) => self.postMessage(news, { transfer: moved })

self.onmessage = async ({ data }: MessageEvent<Drawable>) => {
  let told = 0
  try {
    const description = 'scoreCards' in data ? buildScoreCardsDocument(data.scoreCards) : data
    const bytes = await drawDocument(description, (done) => {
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
