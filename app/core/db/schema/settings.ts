/*
 * Keeps settings as text, one value for each module, parameter and tournament.
 */
import { key, mediumText, type Row, u32, varchar } from './columns'

export const ModulesParameters = {
  MpModule: key(varchar(50)),
  MpParameter: key(varchar(30)),
  MpTournament: key(u32()),
  MpValue: mediumText(),
}
export type ModulesParametersRow = Row<typeof ModulesParameters>
