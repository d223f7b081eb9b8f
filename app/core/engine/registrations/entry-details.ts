import type { EntriesRow } from '../../db/schema'
import { flag, integer, text, whole } from '../operations/fields'
import { mapped } from '../operations/mapped'
import { STATUSES } from './licence-statuses'

/** What an entry holds besides its category and its place. */
export const entryDetails = mapped<EntriesRow>()({
  lastName: ['EnFirstName', text({ description: 'The family name' })],
  firstName: ['EnName', text({ description: 'The given name' })],
  sex: ['EnSex', whole({ enum: [0, 1], description: '0 for a man and 1 for a woman' })],
  status: ['EnStatus', whole({ enum: STATUSES })],
  wheelchair: ['EnWChair', flag()],
  doubleSpace: ['EnDoubleSpace', flag({ description: 'Whether the archer needs two places on the line' })],
  subTeam: ['EnSubTeam', integer({ minimum: 0, maximum: 9, description: 'Tells the teams of a club apart' })],
  tvGivenName: ['EnTvGivenName', text({ description: 'As screens and broadcasts show it' })],
  tvFamilyName: ['EnTvFamilyName', text()],
  tvInitials: ['EnTvInitials', text()],
})
