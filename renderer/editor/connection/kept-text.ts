import { isRecord } from '../../../shared/json.ts'
import { dropUnsaved, keepUnsaved, readUnsaved } from '../../shell/index.ts'

/** What an author had written in or beside a chapter that was deleted before all of it could be saved. */
interface KeptText {
  /** Its note has a name of its own, so that both are kept. */
  chapterId: string
  text: string
  keptAt: number
}

const listeners = new Set<() => void>()

/** The result takes that back. */
export function followKeptTexts(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

const KEY = 'quillVane_unsavedChapterTexts'

/** The newest last. */
export function readKeptTexts(): KeptText[] {
  const kept = readUnsaved(KEY)?.value
  return Array.isArray(kept) ? kept.filter(isKeptText) : []
}

export function keepText(chapterId: string, text: string): void {
  keepUnsaved(KEY, [...othersThan(chapterId), { chapterId, text, keptAt: Date.now() }])
  for (const listener of listeners) listener()
}

export function dropKeptText(chapterId: string): void {
  const others = othersThan(chapterId)
  if (others.length > 0) keepUnsaved(KEY, others)
  else dropUnsaved(KEY)
}

const othersThan = (chapterId: string) => readKeptTexts().filter((kept) => kept.chapterId !== chapterId)

const isKeptText = (value: unknown): value is KeptText =>
  isRecord(value) &&
  typeof value.chapterId === 'string' &&
  typeof value.text === 'string' &&
  typeof value.keptAt === 'number'
