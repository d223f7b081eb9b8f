import type { Person } from '../../core/engine/badges/people'
import { ianseoImageBytes, imageMime } from '../../core/engine/images'
import { createListeners } from '../../core/listeners'

/** As many as are read at once: a photo has some 50 KB. */
const MOST_TOGETHER = 30

type Pictured = Pick<Person, 'id' | 'hasPhoto' | 'photoTime'>

/** A short address for a picture: a thousand data URIs would be read through with each drawing. */
function addressOf(dataUri: string): string {
  const bytes = ianseoImageBytes(dataUri.replace(/^data:[^,]*,/, ''))
  return bytes ? URL.createObjectURL(new Blob([bytes as BlobPart], { type: imageMime(bytes) })) : ''
}

/** The photos of those who come into view, read as they do. */
export function createPictures(read: (ids: number[]) => Promise<readonly Pick<Person, 'id' | 'photo'>[]>) {
  const known = new Map<number, { time: string; src: string }>()
  /** Each with when the photo was taken that is asked for. */
  const wanted = new Map<number, string>()
  const listeners = createListeners()
  let isReading = false

  function keep(id: number, photo: string, time: string) {
    URL.revokeObjectURL(known.get(id)?.src ?? '')
    known.set(id, { time, src: addressOf(photo) })
  }

  async function readWanted() {
    if (isReading) return
    isReading = true
    try {
      while (wanted.size) {
        // Those that came into view last stand there still.
        const times = new Map([...wanted].slice(-MOST_TOGETHER))
        for (const id of times.keys()) wanted.delete(id)
        for (const { id, photo } of await read([...times.keys()])) keep(id, photo, times.get(id) ?? '')
        listeners.tell()
      }
    } catch {
      // Whoever is drawn again asks again.
      wanted.clear()
    } finally {
      isReading = false
    }
  }

  return {
    keep,

    /** What is there of somebody's photo by now; an older one stands until the new one has come. */
    of: ({ id, hasPhoto }: Pictured) => (hasPhoto ? (known.get(id)?.src ?? '') : ''),

    want(people: readonly Pictured[]) {
      for (const { id, hasPhoto, photoTime } of people) {
        if (hasPhoto && known.get(id)?.time !== photoTime) wanted.set(id, photoTime)
      }
      readWanted()
    },

    /** Calls the listener when photos have come, until the element has left the page. */
    onChange(element: Element, listener: () => void) {
      listeners.add(element, listener)
    },

    release() {
      for (const { src } of known.values()) URL.revokeObjectURL(src)
      known.clear()
    },
  }
}
