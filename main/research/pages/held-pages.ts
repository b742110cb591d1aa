import { registerAccountCache, systemEnv } from '../../runtime/index.ts'

// The texts of web pages that are read as parts of a book. They are here and in no file, as those of imported books are.

interface HeldPage {
  sessionId: string
  text: string
  usedAt: number
}

const MAX_BYTES_OF_CONVERSATION = 64 * 2 ** 20
const MAX_BYTES = 256 * 2 ** 20
const MAX_AGE_MS = 12 * 60 * 60 * 1000

/** By the id of the page in its task. */
const held = new Map<string, HeldPage>()
registerAccountCache(() => held.clear())

function dropOld(): void {
  const oldest = systemEnv.now() - MAX_AGE_MS
  for (const [id, { usedAt }] of held) if (usedAt <= oldest) held.delete(id)
}

/** False when memory has no room for it; what was held of the page before stays then. */
export function retainPageText(id: string, sessionId: string, text: string): boolean {
  dropOld()
  const others = [...held].filter(([known]) => known !== id).map(([, page]) => page)
  const bytesOf = (pages: readonly HeldPage[]) => pages.reduce((sum, page) => sum + 2 * page.text.length, 0)
  const own = others.filter((page) => page.sessionId === sessionId)
  const bytes = 2 * text.length
  if (bytesOf(own) + bytes > MAX_BYTES_OF_CONVERSATION || bytesOf(others) + bytes > MAX_BYTES) return false
  held.set(id, { sessionId, text, usedAt: systemEnv.now() })
  setTimeout(dropOld, MAX_AGE_MS).unref()
  return true
}

export function readPageText(id: string): string | undefined {
  dropOld()
  const page = held.get(id)
  if (page) page.usedAt = systemEnv.now()
  return page?.text
}
