/** A colour as six hexadecimal digits behind a `#`. */
export type Hex = `#${string}`

/** Lightness and the two opponent axes of OKLab, in which equal steps look equal. */
type Lab = [lightness: number, greenRed: number, blueYellow: number]

const toLinear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
const fromLinear = (value: number) => (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055)

function linearRgb(color: Hex): [number, number, number] {
  const channel = (start: number) => toLinear(Number.parseInt(color.slice(start, start + 2), 16) / 255)
  return [channel(1), channel(3), channel(5)]
}

function labOf(color: Hex): Lab {
  const [r, g, b] = linearRgb(color)
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b)
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b)
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b)
  return [
    0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s,
    1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s,
    0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s,
  ]
}

function hexOf([lightness, greenRed, blueYellow]: Lab): Hex {
  const l = (lightness + 0.3963377774 * greenRed + 0.2158037573 * blueYellow) ** 3
  const m = (lightness - 0.1055613458 * greenRed - 0.0638541728 * blueYellow) ** 3
  const s = (lightness - 0.0894841775 * greenRed - 1.291485548 * blueYellow) ** 3
  const digits = [
    4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
    -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
    -0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s,
  ].map((channel) => {
    const byte = Math.round(255 * fromLinear(Math.min(1, Math.max(0, channel))))
    return byte.toString(16).padStart(2, '0')
  })
  return `#${digits.join('')}`
}

/** The colour that lies the given share of the way from one colour to another, as `color-mix(in oklab, …)` does. */
export function mix(from: Hex, to: Hex, share: number): Hex {
  const target = labOf(to)
  return hexOf(labOf(from).map((value, axis) => value + (target[axis]! - value) * share) as Lab)
}

function luminance(color: Hex) {
  const [r, g, b] = linearRgb(color)
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}

/** The contrast ratio of WCAG, from 1 to 21. */
export function contrast(one: Hex, other: Hex) {
  const [light, dark] = [luminance(one), luminance(other)].sort((a, b) => b - a) as [number, number]
  return (light + 0.05) / (dark + 0.05)
}

/** The first colour on the way from `color` to `towards` that stands out from every ground by the ratio. */
export function standOut(color: Hex, towards: Hex, grounds: Hex[], ratio: number): Hex {
  for (let share = 0; share < 1; share += 0.02) {
    const candidate = mix(color, towards, share)
    if (grounds.every((ground) => contrast(candidate, ground) >= ratio)) return candidate
  }
  return towards
}
