import { captureAccountStorage } from '../../shell/index.ts'

/** What an author had written in a chapter that was deleted before all of it could be saved. */
interface KeptText {
  chapterId: string
  text: string
  keptAt: number
}

const KEY = 'quillVane_unsavedChapterTexts'

/** The newest last. */
export function readKeptTexts(storage = captureAccountStorage()): KeptText[] {
  try {
    const stored: unknown = JSON.parse(storage.getItem(KEY) ?? '[]')
    return Array.isArray(stored) ? stored.filter(isKeptText) : []
  } catch {
    return []
  }
}

export function keepText(chapterId: string, text: string, storage = captureAccountStorage()): void {
  const others = readKeptTexts(storage).filter((kept) => kept.chapterId !== chapterId)
  const kept = [...others, { chapterId, text, keptAt: Date.now() }]
  // Where there is no room for all, the oldest give way.
  for (; kept.length > 0; kept.shift()) {
    try {
      storage.setItem(KEY, JSON.stringify(kept))
      return
    } catch (error) {
      console.error('[kept-text] there is no room for all texts of deleted chapters', error)
    }
  }
}

export function dropKeptText(chapterId: string, storage = captureAccountStorage()): void {
  const others = readKeptTexts(storage).filter((kept) => kept.chapterId !== chapterId)
  storage.setItem(KEY, JSON.stringify(others))
}

const isKeptText = (value: unknown): value is KeptText =>
  typeof value === 'object' &&
  value !== null &&
  'chapterId' in value &&
  typeof value.chapterId === 'string' &&
  'text' in value &&
  typeof value.text === 'string' &&
  'keptAt' in value &&
  typeof value.keptAt === 'number'
