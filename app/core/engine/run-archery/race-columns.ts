/** Where what is entered of a race is stored. */
export const RACE_COLUMNS: Readonly<Record<string, string>> = {
  running: 'RarTimeTotal',
  finish: 'RarTimeTotal',
  plus: 'RarTimeAdjustPlus',
  minus: 'RarTimeAdjustMinus',
  irm: 'RarIrmType',
  bib: 'RarBib',
}

/** The columns of one of its laps. */
export const LAP_COLUMNS: Readonly<Record<string, string>> = {
  lapTime: 'RaLapTime',
  arrows: 'RaArrowsShot',
  hits: 'RaHits',
  loopsDone: 'RaLoopDone',
}
