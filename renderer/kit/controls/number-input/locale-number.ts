// Reads numbers as authors write them: in the notation of their language first, then in any that leaves no
// doubt, so that a number pasted from elsewhere still reads as what it says.

interface LocaleNumberSymbols {
  group: string
  decimal: string
  /** Digits in the group next to the decimal point, and in each group further left. */
  primaryGroupSize: number
  secondaryGroupSize: number
}

const symbolsByLocale = new Map<string, LocaleNumberSymbols>()

export function getLocaleNumberSymbols(locale?: string): LocaleNumberSymbols {
  const key = locale ?? ''
  const known = symbolsByLocale.get(key)
  if (known) return known
  const symbols = readSymbols(getNumberFormat(locale))
  symbolsByLocale.set(key, symbols)
  return symbols
}

/** A formatter of the locale; English where the platform rejects the tag. */
export function getNumberFormat(locale?: string, options?: Intl.NumberFormatOptions): Intl.NumberFormat {
  try {
    return new Intl.NumberFormat(locale, options)
  } catch {
    return new Intl.NumberFormat('en', options)
  }
}

function readSymbols(format: Intl.NumberFormat): LocaleNumberSymbols {
  const parts = format.formatToParts(12345.6)
  const symbol = (type: string, fallback: string) =>
    parts.find((part) => part.type === type)?.value ?? fallback
  const groups = format
    .formatToParts(11_111_111_111)
    .filter(({ type }) => type === 'integer')
    .map(({ value }) => value.length)
  const isGrouped = groups.length > 1
  return {
    // Some locales group by special blanks; typed text has plain ones.
    group: symbol('group', ',').normalize('NFKC'),
    decimal: symbol('decimal', '.'),
    primaryGroupSize: (isGrouped && groups.at(-1)) || 3,
    secondaryGroupSize: (isGrouped && groups.at(-2)) || 3,
  }
}

const INVISIBLE = /\p{Cf}/gu
const DIGIT = /\p{Nd}/u
/** What may stand in a number beside its digits. The first four can only be group separators. */
const NUMBER_BODY = /^[\d '’\u066C.,\u066B]+$/
const GROUP_ONLY = new Set([' ', "'", '’', '\u066C'])
const MACHINE_NUMBER = /^(\d+(\.\d*)?|\.\d+)$/
const DIGITS = /^\d+$/
const MINUS = '\\-\u2212\u2010\u2013'
const LEADING_SIGN = new RegExp(`^([+${MINUS}])\\s*`)
const TRAILING_SIGN = new RegExp(`\\s*([+${MINUS}])$`)
const EXPONENT = new RegExp(`\\s*[eE]\\s*([+${MINUS}]?)(\\d+)$`)
const LEADING_CURRENCY = /^([A-Z]{0,3}\p{Sc}|[A-Za-z]{3}(?![A-Za-z]))\s*/u
const TRAILING_CURRENCY = /\s*([A-Z]{0,3}\p{Sc}|[元円圓원]|(?<![A-Za-z])[A-Za-z]{3})$/u

/** The number that a text says; undefined when it says none, or more than one. */
export function parseLocaleNumber(text: string, locale?: string): number | undefined {
  let rest = toAsciiDigits(text.normalize('NFKC').replace(INVISIBLE, ''))
    // The full stop of a Chinese or Japanese keyboard, typed for a decimal point.
    .replaceAll('。', '.')
    .trim()

  const isAccounting = /^\(.*\)$/s.test(rest)
  if (isAccounting) rest = rest.slice(1, -1).trim()
  rest = stripCurrency(rest)
  const sign = LEADING_SIGN.exec(rest) ?? TRAILING_SIGN.exec(rest)
  if (sign) {
    if (isAccounting) return undefined
    // A currency may stand on either side of the sign.
    rest = stripCurrency(rest.replace(sign[0], '').trim())
  }
  const exponent = EXPONENT.exec(rest)
  if (exponent) rest = rest.slice(0, exponent.index)

  const plain = toPlainNumber(rest.trim(), locale)
  if (plain === undefined) return undefined
  const magnitude = exponent ? scale(Number(plain), exponent) : Number(plain)
  if (!Number.isFinite(magnitude)) return undefined
  const isNegative = isAccounting || (sign !== null && sign[1] !== '+')
  return isNegative && magnitude !== 0 ? -magnitude : magnitude
}

/** Digits of every script come in runs of ten that begin with zero. */
function toAsciiDigits(text: string): string {
  return text.replace(/\p{Nd}/gu, (digit) => {
    const codePoint = digit.codePointAt(0) ?? 0
    let before = 0
    while (DIGIT.test(String.fromCodePoint(codePoint - before - 1))) before++
    return String(before % 10)
  })
}

let currencyCodes: ReadonlySet<string> | undefined

function stripCurrency(text: string): string {
  const strip = (rest: string, mark: RegExp) => {
    const found = mark.exec(rest)
    return found?.[1] && isCurrency(found[1]) ? rest.replace(mark, '') : rest
  }
  return strip(strip(text, LEADING_CURRENCY), TRAILING_CURRENCY)
}

function isCurrency(mark: string): boolean {
  if (!/^[A-Za-z]{3}$/.test(mark)) return true
  currencyCodes ??= new Set(Intl.supportedValuesOf('currency'))
  return currencyCodes.has(mark.toUpperCase())
}

/** Multiplying by a power of ten leaves a residue in the last binary digits; fifteen decimal ones are exact. */
function scale(magnitude: number, [, sign = '', digits = '']: RegExpExecArray): number {
  const power = Number(digits) * (sign === '' || sign === '+' ? 1 : -1)
  return Number((magnitude * 10 ** power).toPrecision(15))
}

function toPlainNumber(core: string, locale?: string): string | undefined {
  if (!NUMBER_BODY.test(core)) return undefined
  const { group, decimal, primaryGroupSize, secondaryGroupSize } = getLocaleNumberSymbols(locale)
  const own = readUnder(core, { group, decimal, primaryGroupSize, secondaryGroupSize, minGroups: 1 })
  if (own !== undefined) return own
  if (MACHINE_NUMBER.test(core)) return core

  // Two separators of one kind can only part groups, whatever the language.
  const separators = [...new Set(core.replace(/\d/g, ''))]
  if (separators.length > 2) return undefined
  for (const separator of separators) {
    const other = separators.find((character) => character !== separator) ?? ''
    const read = readUnder(core, {
      group: separator,
      decimal: other,
      primaryGroupSize: 3,
      secondaryGroupSize: 3,
      minGroups: GROUP_ONLY.has(separator) ? 1 : 2,
    })
    if (read !== undefined) return read
  }
  return undefined
}

/** The number as plain digits with a point, or nothing when it is not written in this notation. */
function readUnder(core: string, symbols: LocaleNumberSymbols & { minGroups: number }): string | undefined {
  const { group, decimal } = symbols
  const [integer = '', fraction, ...more] = decimal === '' ? [core] : core.split(decimal)
  if (more.length > 0) return undefined
  if (fraction !== undefined && fraction !== '' && !DIGITS.test(fraction)) return undefined

  const isGrouped = group !== '' && integer.includes(group)
  const digits = isGrouped ? joinGroups(integer.split(group), symbols) : integer
  if (digits === undefined || (digits !== '' && !DIGITS.test(digits))) return undefined
  if (digits === '' && !fraction) return undefined
  return fraction === undefined ? digits : `${digits}.${fraction}`
}

function joinGroups(
  groups: string[],
  { primaryGroupSize, secondaryGroupSize, minGroups }: LocaleNumberSymbols & { minGroups: number },
): string | undefined {
  if (groups.length - 1 < minGroups || groups.some((group) => !DIGITS.test(group))) return undefined
  const lengths = groups.map((group) => group.length)
  const isWellFormed = lengths.every((length, index) => {
    if (index === lengths.length - 1) return length === primaryGroupSize
    return index === 0 ? length <= secondaryGroupSize : length === secondaryGroupSize
  })
  return isWellFormed ? groups.join('') : undefined
}
