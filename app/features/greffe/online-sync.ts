/*
 * Runs one exchange in a fixed order: fetch the online competition, adopt its prices if the desk
 * has none, import its payments, then push back what was paid here. The ledger is built twice,
 * since the import changes what is left to push. A missing code or a wrong answer throws before
 * anything is written.
 */
import { shapeBundle } from '../../core/engine/greffe/bundle'
import { buildGreffeLedger } from '../../core/engine/greffe/ledger'
import {
  hasOnlinePrices,
  inscriptionsPushItems,
  onlinePayments,
  tariffsFromInscriptions,
} from '../../core/engine/greffe/online-payments'
import { recordOf } from '../../core/records'
import type { Repositories } from '../../core/repositories/contracts'
import type { CompetitionExport, InscriptionsSyncService } from '../../core/services/inscriptions-sync.service'

interface Collaborators {
  greffe: Pick<Repositories['greffe'], 'getBundle' | 'saveConfig' | 'importPayments' | 'rememberSent'>
  inscriptionsSync: Pick<InscriptionsSyncService, 'getStoredSyncCode' | 'fetchCompetition' | 'pushPayments'>
}

/** Brings payments and prices from the online registration service, and tells it who has paid at the desk. */
export async function syncPayments({ greffe, inscriptionsSync }: Collaborators, tournamentId: number) {
  async function readDesk() {
    const bundle = shapeBundle(await greffe.getBundle(tournamentId))
    return { bundle, ledger: buildGreffeLedger(bundle) }
  }

  const syncCode = await inscriptionsSync.getStoredSyncCode(tournamentId)
  if (!syncCode) throw new Error('greffe.import.noCode')
  const answer = recordOf(await inscriptionsSync.fetchCompetition(syncCode))
  // The competition may sit under `data` or be the answer itself.
  const online = recordOf(answer.data ?? answer) as CompetitionExport
  // Somebody else has answered, such as a network that wants a sign-in.
  if (!online.competition) throw new Error('tournaments.inscriptions.invalidCode')

  const { bundle, ledger } = await readDesk()
  const { tariffs: before } = bundle.config
  // Tariffs already set at the desk win; online prices only fill an empty list.
  const isPriced = !before?.length && hasOnlinePrices(online.competition)
  const tariffs = isPriced ? tariffsFromInscriptions(online.competition) : undefined
  if (tariffs) {
    // Hands over the tariffs this run has read, with null for none.
    const was = { config: { tariffs: (before ?? null) as never } }
    await greffe.saveConfig(tournamentId, { config: { tariffs }, was })
  }

  const { payments, unmatched } = onlinePayments(online, ledger, bundle)
  const { imported, skipped } = await greffe.importPayments(tournamentId, { payments })

  // Read again, so that the new tariffs and imported payments count.
  const { items, externalIds } = inscriptionsPushItems((await readDesk()).ledger, online)
  // Stored before the push: if this fails, nothing is sent.
  if (items.length) await greffe.rememberSent(tournamentId, { externalIds })
  const { updated: sent } = items.length ? await inscriptionsSync.pushPayments(syncCode, items) : { updated: 0 }
  // Unreadable prices are reported without stopping the payments.
  return { imported, skipped, unmatched, sent, hasUnreadablePrices: isPriced && !tariffs }
}
