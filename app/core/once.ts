/** Does the work for the first who asks, and gives its outcome to all. After a failure, the next one has it done anew. */
export function once<Outcome>(work: () => Promise<Outcome>): () => Promise<Outcome> {
  let outcome: Promise<Outcome> | undefined
  return () => {
    outcome ??= work().catch((error) => {
      outcome = undefined
      throw error
    })
    return outcome
  }
}

/** While the work on a key is under way, whoever asks for it again gets the same answer. */
export function sharedWork<Key, Rest extends unknown[], Answer>(
  work: (key: Key, ...rest: Rest) => Promise<Answer>,
): typeof work {
  const running = new Map<Key, Promise<Answer>>()
  return (key, ...rest) => {
    const answer = running.get(key) ?? work(key, ...rest).finally(() => running.delete(key))
    running.set(key, answer)
    return answer
  }
}
