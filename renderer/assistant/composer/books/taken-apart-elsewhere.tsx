import { Button } from '../../../kit/index.ts'
import { StatusMessage, useTranslation } from '../../../shell/index.ts'
import { beginMessage } from '../../begin-message.ts'
import { type ComposerPart, extractComposerReferences, serializeComposerParts } from '../../message/index.ts'
import { isBook, keepUnsent, readUnsent } from '../unsent.ts'

/**
 * In a novel's conversation the assistant could read a book, but not write its report. Said before anything is read, with a
 * way to where it can.
 */
export function TakenApartElsewhere({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation()
  const goThere = () => {
    const parts = readUnsent(sessionId)
    const isTaken = (part: ComposerPart) => part.kind === 'tag' && isBook(part)
    beginMessage(
      serializeComposerParts(parts.filter((part) => !isTaken(part))),
      { scopeType: 'global' },
      {
        references: extractComposerReferences(parts.filter(isTaken)),
        onTaken: () => keepUnsent(sessionId, []),
      },
    )
  }
  return (
    <StatusMessage
      className="pb-2"
      action={
        <Button size="sm" variant="ghost" label={t('ai.assistant.books.takeApartThere')} onClick={goThere} />
      }
    >
      {t('ai.assistant.books.notInNovel')}
    </StatusMessage>
  )
}
