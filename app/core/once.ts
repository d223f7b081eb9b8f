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
