import { isRecord, parsedJson } from '../../../shared/json.ts'
import { pauseEvery } from '../../runtime/index.ts'

const REDACTED = '[REDACTED]'

const SECRET_NAMES =
  'authorization|api[_-]?key|access[_-]?token|refresh[_-]?token|password|secret|encrypted_content|signature'
const SECRET_FIELD = new RegExp(`^(?:${SECRET_NAMES})$`, 'i')
/** By these a provider or the backend knows an author. Equal ones stay recognisable. */
const IDENTITY_FIELD =
  /^(?:user|(?:user|account|org|organization|session|conversation)_?id|organization|prompt_cache_key|safety_identifier)$/i

const SECRET_TEXTS: readonly [RegExp, string][] = [
  [/data:image\/[\w.+-]+;base64,[\w+/=]*/gi, '[IMAGE REDACTED]'],
  [/(?<=\bBearer\s+)[\w.~+/=-]+/gi, REDACTED],
  [/\bsk-[\w-]{8,}/g, REDACTED],
  // Broken off, it ends with the text.
  [new RegExp(String.raw`(?<="(?:${SECRET_NAMES})"\s*:\s*")(?:[^"\\\n]|\\.)+`, 'gi'), REDACTED],
]

/** A short key may be part of ordinary words, and those stay. */
const MIN_KEY = 8

/** Takes out of what is kept whatever is secret, and who somebody is. */
export class Redactor {
  readonly #secrets = new Set<string>()
  readonly #aliases = new Map<string, string>()

  addSecret(secret: string | null | undefined): void {
    if (secret) this.#secrets.add(secret)
  }

  /**
   * Copies of values that follow each other, such as the events of an answer. Texts in the same place are read as one: a key
   * may lie across several of them.
   */
  values<T>(values: readonly T[]): T[] {
    const places = new Map<string, { text: string; replace: (text: string) => void }[]>()
    const copy = (value: unknown, key: string, place: string, replace: (text: string) => void): unknown => {
      if (SECRET_FIELD.test(key) && value !== null) return REDACTED
      if (typeof value === 'string') {
        const alias = value && (IDENTITY_FIELD.test(key) ? this.#aliasOf(value) : this.#aliases.get(value))
        if (alias) return alias
        const texts = places.get(place)
        if (texts) texts.push({ text: value, replace })
        else places.set(place, [{ text: value, replace }])
        return value
      }
      if (Array.isArray(value)) {
        const items: unknown[] = []
        for (const [index, item] of value.entries())
          items.push(copy(item, '', `${place}.${index}`, (text) => (items[index] = text)))
        return items
      }
      if (!isRecord(value)) return value
      const members: Record<string, unknown> = {}
      for (const [name, member] of Object.entries(value))
        members[name] = copy(member, name, `${place}.${name}`, (text) => (members[name] = text))
      return members
    }
    const copies: unknown[] = []
    for (const [index, value] of values.entries())
      copies.push(copy(value, '', '', (text) => (copies[index] = text)))
    for (const texts of places.values())
      for (const [index, text] of this.#texts(texts.map((one) => one.text)).entries())
        if (text !== texts[index]!.text) texts[index]!.replace(text)
    return copies as T[]
  }

  /** An answer as it came over the line: JSON, or events with JSON in them. */
  async answer(text: string): Promise<string> {
    const pause = pauseEvery(10)
    const whole = parsedJson(text)
    if (isRecord(whole)) return JSON.stringify(this.values([whole])[0])
    const lines = text.split('\n')
    const events = new Map<number, unknown>()
    for (const [index, line] of lines.entries()) {
      const event = line.startsWith('data:') ? parsedJson(line.slice('data:'.length)) : undefined
      if (isRecord(event)) events.set(index, event)
      else if (line) lines[index] = this.#texts([line])[0]!
      await pause()
    }
    const copies = this.values([...events.values()])
    for (const index of events.keys()) {
      lines[index] = `data: ${JSON.stringify(copies.shift())}`
      await pause()
    }
    return lines.join('\n')
  }

  #aliasOf(identity: string): string {
    const alias = this.#aliases.get(identity) ?? `id-${this.#aliases.size + 1}`
    this.#aliases.set(identity, alias)
    return alias
  }

  #texts(texts: readonly string[]): readonly string[] {
    const whole = texts.join('')
    const found = this.#secretsIn(whole).sort((one, other) => one.from - other.from)
    if (!found.length) return texts
    let begin = 0
    return texts.map((text) => {
      const end = begin + text.length
      let kept = ''
      let at = begin
      for (const { from, to, mark } of found) {
        if (to <= at || from >= end) continue
        kept += whole.slice(at, Math.max(at, from)) + (from >= begin ? mark : '')
        at = Math.min(to, end)
      }
      kept += whole.slice(at, end)
      begin = end
      return kept
    })
  }

  #secretsIn(text: string): { from: number; to: number; mark: string }[] {
    const patterns = [...SECRET_TEXTS]
    for (const secret of this.#secrets) {
      const literal = secret.replace(/[^\w\s]/g, String.raw`\$&`)
      const isLong = secret.length >= MIN_KEY
      patterns.push([new RegExp(isLong ? literal : `(?<![\\w-])${literal}(?![\\w-])`, 'g'), REDACTED])
    }
    const found = patterns.flatMap(([pattern, mark]) =>
      Array.from(text.matchAll(pattern), (match) => ({
        from: match.index,
        to: match.index + match[0].length,
        mark,
      })),
    )
    // The text was cut, or the answer broke off, in the middle of a key: then that holds its last letters.
    const end = text.slice(-MIN_KEY)
    for (const secret of this.#secrets) {
      if (end.length < MIN_KEY || !secret.includes(end)) continue
      for (let length = secret.length - 1; length >= MIN_KEY; length--)
        if (text.endsWith(secret.slice(0, length))) {
          found.push({ from: text.length - length, to: text.length, mark: REDACTED })
          break
        }
    }
    return found
  }
}
