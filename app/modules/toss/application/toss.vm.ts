/*
 * Leads a toss through two steps and checks proofs of others. prepare fixes a result and puts only
 * its commitment into proofText; reveal opens the current toss, puts its proof there instead and
 * adds it to the history. Both hand their work to `work`, with messageFor to word what fails. The
 * store holds all state, so a reveal needs the toss that prepare left in `current`.
 */
import { messageOf } from '../../../core/errors'
import type { ModuleBridgeContext } from '../../../core/modules/bridge/module-bridge'
import { work } from '../../../core/modules/module-kit'
import { copyText } from '../../../core/ui/copy-text'
import { saveFile } from '../../../core/ui/save-file'
import {
  addHistoryItem,
  createTossCommitment,
  exportProof,
  normalizeOptions,
  type RevealedToss,
  revealToss,
  type Toss,
  type Verdict,
  verifyTossProof,
} from '../domain/toss'
import type { TossStore } from './toss.store'

const textOf = (value: unknown) => JSON.stringify(value, null, 2)

/**
 * No toss counts as not revealed.
 */
export const isRevealed = (toss: Toss | null): toss is RevealedToss => toss?.status === 'revealed'

/** What may be told of a toss: before its result is known, the seal alone, since the result follows from all else. */
const tellable = (toss: Toss) => (isRevealed(toss) ? exportProof(toss) : { commitment: toss.commitment })

export function createTossViewModel({ app, store }: { app: ModuleBridgeContext; store: TossStore }) {
  const { t, notify } = app
  type State = ReturnType<TossStore['getState']>

  /** What the rules say in English, as programs read it, in the user's language. */
  function messageFor(error: unknown): string {
    // Errors are told apart by their wording, so a message reworded in the domain falls through to
    // the end and is shown as it is.
    const message = messageOf(error)
    if (message.includes('At least two options')) return t('toss.errors.optionsRequired', 'Enter at least two options.')
    if (message.includes('more than 256 options')) return t('toss.errors.tooManyOptions', 'Enter at most 256 options.')
    if (/Secure random|SHA-256/.test(message)) {
      return t('toss.errors.cryptoUnavailable', 'This browser cannot draw at random. Use another one.')
    }
    if (/^(?:Result mismatch|Commitment verification failed)/.test(message)) {
      return t('toss.messages.proofWrong', 'The proof is wrong: something in it was changed.')
    }
    // A SyntaxError comes from text that is no JSON. A verdict's reason arrives as a plain Error
    // and is known by its words alone.
    if (error instanceof SyntaxError || message.startsWith('Missing')) {
      return t('toss.errors.noProof', 'This is no whole proof. Paste it as it was copied or saved.')
    }
    return message
  }

  const save = (name: string, content: unknown) =>
    saveFile({ name, type: 'application/json;charset=utf-8', bytes: new TextEncoder().encode(textOf(content)) })

  return {
    store,
    get state() {
      return store.getState()
    },

    // A change clears the last error but leaves the current toss as it was prepared.
    updateForm: (patch: Partial<Pick<State, 'mode' | 'label' | 'optionsText' | 'proofText'>>) =>
      store.setState({ ...patch, error: null }),

    /** What is drawn among, as it will be. */
    getOptionsPreview() {
      const { mode, optionsText } = store.getState()
      return normalizeOptions(optionsText, mode)
    },

    /** Fixes the result, which stays sealed. */
    prepare: () =>
      work(
        store,
        'isBusy',
        async () => {
          const { mode, label, optionsText } = store.getState()
          const current = await createTossCommitment({ mode, label, options: optionsText })
          // The whole toss stays in `current`, since reveal needs it; the text to copy is the
          // commitment alone.
          return { current, proofText: current.commitment }
        },
        messageFor,
      ),

    reveal: () =>
      work(
        store,
        'isBusy',
        async () => {
          const { current, history } = store.getState()
          // Without a prepared toss there is nothing to change, hence the empty object.
          if (!current) return {}
          const revealed = await revealToss({ commitment: current })
          const proof = exportProof(revealed)!
          return { current: revealed, history: addHistoryItem(history, proof), proofText: textOf(proof) }
        },
        messageFor,
      ),

    // Keeps the history and what was typed for the next toss.
    reset: () => store.setState({ current: null, error: null, proofText: '' }),
    clearHistory: () => store.setState({ history: [], error: null }),

    async copyProof() {
      const { current, proofText } = store.getState()
      // The text in the field goes first, so a pasted proof is copied as it stands. Only an empty
      // field falls back to the current toss.
      await copyText(proofText || (current ? textOf(tellable(current)) : ''))
      notify.success(t('toss.messages.proofCopied', 'Copied.'))
    },
    exportCurrentJson() {
      const { current } = store.getState()
      // The id of a toss is made of what the seal hides.
      if (current) save(isRevealed(current) ? `${current.id}.json` : 'toss-commitment.json', tellable(current))
    },
    exportHistoryJson: () => save('toss-history.json', store.getState().history),

    /** Draws again what somebody's proof tells. */
    async verifyProofText(text = store.getState().proofText): Promise<Verdict> {
      try {
        // Empty text is read as an empty object, so it reaches the check and does not fail in
        // parsing.
        const proof = JSON.parse(text || '{}')
        const verdict = await verifyTossProof(proof)
        // Wrapping the reason lets messageFor word it like a thrown error.
        const error = verdict.ok ? null : messageFor(new Error(verdict.reason))
        store.setState({ error, proofText: textOf(proof) })
        if (error) notify.error(error)
        else notify.success(t('toss.messages.proofValid', 'The proof is right: nothing was changed.'))
        // The caller gets the reason in its original words; the state and the notice have the
        // translated one.
        return verdict
      } catch (error) {
        // Text that cannot be parsed ends here. The field keeps what was typed, and the caller
        // gets a refusal, not an exception.
        store.setState({ error: messageFor(error) })
        return { ok: false, reason: messageOf(error) }
      }
    },
  }
}
export type TossViewModel = ReturnType<typeof createTossViewModel>
