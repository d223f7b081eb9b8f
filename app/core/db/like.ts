/** The pattern of a LIKE in SQL as an expression. */
export function likePattern(pattern: string) {
  const parts = [...pattern].map((sign) => {
    if (sign === '%') return '.*'
    return sign === '_' ? '.' : sign.replace(/[\\^$.*+?()[\]{}|]/, '\\$&')
  })
  return new RegExp(`^${parts.join('')}$`, 'isu')
}
