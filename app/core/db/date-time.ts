/** A moment as the tables hold it, in UTC: "2027-05-01 09:30:00". */
export const sqlDateTime = (moment: number) => new Date(moment).toISOString().slice(0, 19).replace('T', ' ')

export const currentSqlDateTime = () => sqlDateTime(Date.now())

/** A moment by the clock on the wall, which Ianseo writes beside matches. */
export const localSqlDateTime = (moment = Date.now()) =>
  sqlDateTime(moment - 60_000 * new Date(moment).getTimezoneOffset())
