import { inTime } from '../in-time'

const LISTS = 'lists'

/** Nobody can tell whether a page lives, only that it is gone. */
const PATIENCE_MILLISECONDS = 500

const done = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

interface PageList<Item> {
  page: string
  items: readonly Item[]
}

/** Without its database, a page holds by itself what it has. */
const lost = () => {}

/**
 * A list of each open page, in the browser's database: it outlives a browser that is killed, where local storage would
 * lose the last minute. Once a page is gone, one of the others takes its list over.
 */
export function createPageLists<Item>(name: string) {
  const own = Math.random().toString(36).slice(2)
  let items: readonly Item[] = []
  /** They are open only while something refers to them. */
  let opened: { lock: IDBDatabase; lists: IDBDatabase } | undefined

  // A page keeps a database of its own open for as long as it lives, and whoever deletes that one waits until then.
  // Without https, browsers have no other locks.
  const lockOf = (page: string) => `${name} ${page}`

  async function open() {
    const lock = await done(indexedDB.open(lockOf(own)))
    const request = indexedDB.open(name)
    request.onupgradeneeded = () => request.result.createObjectStore(LISTS, { keyPath: 'page' })
    opened = { lock, lists: await done(request) }
    keep(items)
  }
  const opening = open()
  opening.catch(lost)

  const write = () => opened!.lists.transaction(LISTS, 'readwrite', { durability: 'strict' })
  const writeLists = () => write().objectStore(LISTS)

  /** Replaces the list of this page. */
  function keep(list: readonly Item[]) {
    items = list
    if (!opened) return
    try {
      const writing = write()
      writing.objectStore(LISTS).put({ page: own, items })
      // A page that closes does not get to end it.
      writing.commit()
    } catch {
      keepAside()
    }
  }

  /** Phones end the process behind their databases at times, and give it back only to the next page. */
  function keepAside() {
    try {
      localStorage.setItem(lockOf(own), JSON.stringify(items))
    } catch {
      // Where the browser keeps nothing more, the page still holds it.
    }
  }

  /** Earlier releases have left all of theirs there. */
  function listsAside(): PageList<Item>[] {
    const beginning = lockOf('')
    const keys = Object.keys(localStorage).filter((key) => key.startsWith(beginning))
    return keys.map((key) => ({ page: key.slice(beginning.length), items: JSON.parse(localStorage.getItem(key)!) }))
  }

  async function takeOver(page: string, take: (left: Item[]) => void) {
    const lists = writeLists()
    const stored: PageList<Item> | undefined = await done(lists.get(page))
    const newer = listsAside().find((list) => list.page === page)
    const left = [...((newer ?? stored)?.items ?? [])]
    if (left.length) lists.put({ page: own, items: [...left, ...items] })
    await done(lists.delete(page))
    localStorage.removeItem(lockOf(page))
    if (left.length) take(left)
  }

  return {
    keep,

    /**
     * Hands over the list of each other page as soon as that page is gone. Completes with those that are gone by now.
     */
    async inherit(take: (left: Item[]) => void) {
      async function watch(page: string) {
        if (page === own) return
        await done(indexedDB.deleteDatabase(lockOf(page)))
        await takeOver(page, take)
      }

      await opening
      const newcomers = new BroadcastChannel(name)
      newcomers.onmessage = ({ data }) => watch(data).catch(lost)
      newcomers.postMessage(own)
      const former: PageList<Item>[] = [...(await done(writeLists().getAll())), ...listsAside()]
      const taken = former.map(({ page, items }) => {
        const watching = watch(page).catch(lost)
        return items.length > 0 && watching
      })
      await inTime(Promise.all(taken), PATIENCE_MILLISECONDS, 'A page that still holds something lives')
    },
  }
}
