const encoder = new TextEncoder()
const text = (value: string) => `s:${encoder.encode(value).length}:"${value}";`

/** A postal address as Ianseo keeps it: in the form in which PHP writes objects. */
export function serializedAddress(address: Record<'address' | 'zip' | 'city' | 'province' | 'country', string>) {
  const lines = [
    ['Address', address.address],
    ['ZIP', address.zip],
    ['City', address.city],
    ['Province', address.province],
    ['Country', address.country],
  ] as const
  const fields = lines.map(([name, value]) => text(name) + text(value)).join('')
  return `O:8:"stdClass":1:{${text('Address')}O:8:"stdClass":5:{${fields}}}`
}
