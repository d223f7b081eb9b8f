/** Rows as Ianseo lists them: by the first of these columns in which they differ. */
export const inOrder = <Row extends object>(rows: readonly Row[], ...columns: (keyof Row)[]): Row[] =>
  rows.toSorted((a, b) => {
    const column = columns.find((column) => a[column] !== b[column])
    return column === undefined ? 0 : (a[column] as string) < (b[column] as string) ? -1 : 1
  })
