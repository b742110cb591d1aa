/** The members of a write that hold prose. */
const PROSE = new Set(['content', 'newText'])
const ESCAPED: Record<string, string> = { n: '\n', t: '\t', r: '\r', b: '\b', f: '\f' }

/**
 * Takes the prose out of arguments while a model writes them. It reads each character once: whoever parses the whole again
 * at every piece is slower than the model in long chapters.
 */
export function createProseReader() {
  let read = 0
  /** The text literal that is being read. */
  let literal: { isProse: boolean; text: string } | undefined
  /** The last whole literal; before a colon it is a name. */
  let name = ''
  let isValue = false
  let hasProse = false

  /** What has come since the last call. `json` is all that has come so far. */
  return function readOn(json: string): string {
    let prose = ''
    while (read < json.length) {
      const char = json[read]!
      if (!literal) {
        read++
        if (char === ':') isValue = true
        else if (char === ',' || char === '{' || char === '[') isValue = false
        else if (char === '"') {
          literal = { isProse: isValue && PROSE.has(name), text: '' }
          if (literal.isProse && hasProse) prose += '\n\n'
          hasProse ||= literal.isProse
        }
        continue
      }
      if (char === '"') {
        read++
        if (!isValue) name = literal.text
        literal = undefined
        continue
      }
      const end = char === '\\' ? endOfEscape(json, read) : endOfPlain(json, read)
      if (end > json.length) break
      const piece = char === '\\' ? unescaped(json.slice(read, end)) : json.slice(read, end)
      if (literal.isProse) prose += piece
      else if (!isValue) literal.text += piece
      read = end
    }
    return prose
  }
}

const endOfEscape = (json: string, at: number): number => at + (json[at + 1] === 'u' ? 6 : 2)

function endOfPlain(json: string, at: number): number {
  let end = at
  while (end < json.length && json[end] !== '"' && json[end] !== '\\') end++
  return end
}

function unescaped(escape: string): string {
  const sign = escape[1]!
  return sign === 'u' ? String.fromCharCode(Number.parseInt(escape.slice(2), 16)) : (ESCAPED[sign] ?? sign)
}
