import { quillVane, StatusMessage, useRead, useTranslation } from '../../../shell/index.ts'
import type { ComposerPart } from '../../message/index.ts'
import { isAboutBook, mayRepeatBook, revisionsIn } from '../unsent.ts'

interface LongWords {
  isAboutBook: boolean
  revisionIds: string[]
}

/** What decides whether a message will be stored, as text, so that the next letter changes nothing; undefined: it will. */
export const longWordsOf = (sessionId: string, parts: readonly ComposerPart[]): string | undefined =>
  mayRepeatBook(sessionId, parts)
    ? JSON.stringify({
        isAboutBook: isAboutBook(parts),
        revisionIds: revisionsIn(parts),
      } satisfies LongWords)
    : undefined

/** Said before the message is sent, so that its author can keep the words elsewhere. */
export function WordsNotStored({ sessionId, words }: { sessionId: string; words: string }) {
  const { t } = useTranslation()
  const { value: isStored = true } = useRead(
    `longWords:${sessionId}:${words}`,
    () => quillVane.areLongWordsStored({ sessionId, ...(JSON.parse(words) as LongWords) }),
    { shows: ['reports'] },
  )
  return isStored ? null : (
    <StatusMessage className="pb-2">{t('ai.assistant.research.notStored')}</StatusMessage>
  )
}
