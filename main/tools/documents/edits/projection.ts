/**
 * What models copy inexactly, each level on top of the one before: line breaks and the blanks before them; the kind and
 * amount of white space; the shape and width of signs.
 */
export const LEVELS = ['line-endings', 'whitespace', 'punctuation'] as const
export type Level = (typeof LEVELS)[number]

/** A text in which all that is made equal, and for each of its characters the place that it stands for. */
export class Projection {
  readonly text: string
  readonly starts: Uint32Array
  readonly ends: Uint32Array
  readonly #codes: Uint16Array
  #size = 0

  /** Goes by character codes: by regular expression it takes fifteen times as long. */
  constructor(source: string, level: Level) {
    const { length } = source
    this.#codes = new Uint16Array(length)
    this.starts = new Uint32Array(length)
    this.ends = new Uint32Array(length)
    if (level === 'line-endings') this.#unifyLineEndings(source)
    else this.#unifySpacesAndSigns(source, level)
    this.text = Buffer.from(this.#codes.buffer, 0, this.#size * 2).toString('utf16le')
  }

  #add(code: number, start: number, end: number): void {
    this.#codes[this.#size] = code
    this.starts[this.#size] = start
    this.ends[this.#size++] = end
  }

  #unifyLineEndings(source: string): void {
    const { length } = source
    let end = 0
    for (let start = 0; start < length; start = end) {
      const code = source.charCodeAt(start)
      end = start + 1
      if (code === RETURN) {
        if (source.charCodeAt(end) === NEW_LINE) end++
        this.#add(NEW_LINE, start, end)
      } else if (isBlank(code)) {
        while (isBlank(source.charCodeAt(end))) end++
        if (end < length && !isLineBreak(source.charCodeAt(end)))
          for (let at = start; at < end; at++) this.#add(source.charCodeAt(at), at, at + 1)
      } else this.#add(code, start, end)
    }
  }

  #unifySpacesAndSigns(source: string, level: Level): void {
    const { length } = source
    let end = 0
    for (let start = 0; start < length; start = end) {
      const code = source.charCodeAt(start)
      const plain = PLAIN[code]!
      end = start + 1
      if (plain === SPACE) {
        while (end < length && PLAIN[source.charCodeAt(end)] === SPACE) end++
        if (end < length || /[\r\n]/.test(source.slice(start))) this.#add(SPACE, start, end)
      } else if (level === 'whitespace') this.#add(code, start, end)
      else if (code === DOT && source.startsWith('...', start)) this.#add(ELLIPSIS, start, (end = start + 3))
      else if (DOUBLED.has(plain) && PLAIN[source.charCodeAt(end)] === plain)
        this.#add(plain === HYPHEN ? DASH : plain, start, ++end)
      else if (plain) this.#add(plain, start, end)
    }
  }
}

const [NEW_LINE, RETURN, SPACE] = [0x0a, 0x0d, 0x20]
const [DOT, HYPHEN, ELLIPSIS, DASH] = [0x2e, 0x2d, 0x2026, 0x2014]
const isBlank = (code: number): boolean => code === SPACE || code === 0x09
const isLineBreak = (code: number): boolean => code === NEW_LINE || code === RETURN

/** Signs that count once when they are written twice. */
const DOUBLED: ReadonlySet<number> = new Set([HYPHEN, ELLIPSIS, DASH])

/** Signs that models take for one another, by the one that stands for them. Nothing stands for what can't be seen. */
const ALIKE: Readonly<Record<string, string>> = {
  ' ': '\t\n\v\f\r\u00a0\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200a\u2028\u2029\u202f\u205f\u3000\ufeff',
  '"': "“”„‟«»「」『』〝〞〟″'‘’‚‛′`´＇｀＂｢｣",
  '-': '‐‑‒–−',
  '—': '―─',
  ',': '、､',
  '.': '。｡',
  '[': '【〔',
  ']': '】〕',
  '<': '《〈',
  '>': '》〉',
  '·': '・•‧･',
  '~': '〜',
  '\0': '\u00ad\u200b\u2060',
}

/** For each character code the one that stands for it. */
const PLAIN = Uint16Array.from({ length: 0x10000 }, (_, code) =>
  // Full-width letters, digits and signs.
  code >= 0xff01 && code <= 0xff5e ? code - 0xfee0 : code,
)
for (const [plain, signs] of Object.entries(ALIKE))
  for (const sign of signs) PLAIN[sign.charCodeAt(0)] = plain.charCodeAt(0)
