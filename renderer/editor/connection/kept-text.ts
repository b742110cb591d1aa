import { isRecord, parsedList } from '../../../shared/json.ts'
import { captureAccountStorage } from '../../shell/index.ts'

/** What an author had written in a chapter that was deleted before all of it could be saved. */
interface KeptText {
  chapterId: string
  text: string
  keptAt: number
}

const KEY = 'quillVane_unsavedChapterTexts'

/** The newest last. */
export const readKeptTexts = (storage = captureAccountStorage()): KeptText[] =>
  parsedList(storage.getItem(KEY)).filter(isKeptText)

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
  isRecord(value) &&
  typeof value.chapterId === 'string' &&
  typeof value.text === 'string' &&
  typeof value.keptAt === 'number'
