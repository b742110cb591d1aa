import { randomUUID } from 'node:crypto'

/** What every file system takes, counted in bytes. */
const MAX_NAME_BYTES = 200
const MAX_ENDING_BYTES = 20

/** The name under which a file is kept: its own, with a token that tells it from others of that name. */
export function storedNameOf(name: string, token: string = randomUUID().slice(0, 8)): string {
  const base = name
    .slice(Math.max(name.lastIndexOf('/'), name.lastIndexOf('\\')) + 1)
    .normalize('NFC')
    .replace(/[<>:"|?*\p{Cc}]/gu, '_')
    .replace(/^\.+/, '')
  const dot = base.lastIndexOf('.')
  const hasEnding = dot >= 0 && Buffer.byteLength(base.slice(dot)) <= MAX_ENDING_BYTES
  const ending = hasEnding ? base.slice(dot) : ''
  const rest = `_${token}${ending}`
  return cutToBytes(hasEnding ? base.slice(0, dot) : base, MAX_NAME_BYTES - Buffer.byteLength(rest)) + rest
}

function cutToBytes(text: string, limit: number): string {
  let bytes = 0
  let cut = ''
  for (const character of text) {
    bytes += Buffer.byteLength(character)
    if (bytes > limit) break
    cut += character
  }
  return cut
}

/** The token and the name that the author knows. */
export function readStoredName(stored: string): { id: string; name: string } {
  const [, stem, id, ending = ''] = /^(.*)_([A-Za-z0-9]{8})(\.[^.]+)?$/s.exec(stored) ?? []
  return id === undefined ? { id: stored, name: stored } : { id, name: `${stem}${ending}` }
}
