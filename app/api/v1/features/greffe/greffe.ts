import { createGreffeStore } from '../../../../core/engine/greffe/greffe.store'
import type { Answering } from '../../lib/domains'

/** An address such as 192.168.1.20 as Ianseo writes it, in one number; 0 for any other. */
export function ipNumber(address: string): number {
  const parts = address.match(/(\d+)\.(\d+)\.(\d+)\.(\d+)$/)?.slice(1) ?? []
  return parts.reduce((number, part) => 256 * number + Number(part), 0)
}

/** Ianseo keeps from where somebody was welcomed. */
export const answerGreffe: Answering<'greffe'> = ({ db, address }) =>
  createGreffeStore(db, { fromIp: ipNumber(address) })
