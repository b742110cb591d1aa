/*
 * Renders what the handover holds for the next message: tokens for stored files and for those
 * still being read, a gallery of pictures, and messages for whatever failed. Removals of files and
 * pictures go back through the handover, while a retry of a picture and the closing of a refusal
 * go straight to the draft stores by sessionId. That id therefore has to be the one the handover
 * was made for.
 */
import { FileText } from 'lucide-react'
import { Button, Spinner, Token } from '../../../kit/index.ts'
import { formatBytes, StatusMessage, useTranslation } from '../../../shell/index.ts'
import { AssistantImageGallery } from '../../message/index.ts'
import { dismissDraftFile } from './draft-files.ts'
import { MAX_COMPOSER_IMAGES, retryDraftImage } from './draft-images.ts'
import type { Handover } from './use-handover.ts'

/** What the author has handed over since the last message; what came before that is a press away. */
export function HandoverStrip({ sessionId, handover }: { sessionId: string; handover: Handover }) {
  const { t, lang } = useTranslation()
  const { files, isUnread, showsOlder, drafts, images, deleteFile, deleteError, removeImage } = handover
  const { isOverLimit, isSeveralBooks } = handover
  // Of three files with one new, this gives one by default and all three with showsOlder: new
  // files show either way.
  const shown = showsOlder ? files : files.filter(({ isNew }) => isNew)
  // A draft is either refused or still being read. The flatMap drops those without a refusalKey
  // and lets the type say that the key is there, as the message below needs it.
  const refused = drafts.flatMap(({ refusalKey, ...file }) => (refusalKey ? { ...file, refusalKey } : []))
  const reading = drafts.filter(({ refusalKey }) => !refusalKey)
  // Refused drafts count too, though they get no token: with one refusal and nothing else the sum
  // is 0 + 1 + 0, and the strip shows just its message.
  const hasFiles = shown.length + drafts.length + images.length > 0
  // An over-limit choice adds no picture, and several books leave no draft, so these flags must
  // keep the strip open by themselves.
  if (!hasFiles && !isOverLimit && !isSeveralBooks && !isUnread) return null
  return (
    <div className="mb-2 flex flex-col gap-2">
      {shown.length + reading.length > 0 && (
        <div className="flex flex-wrap items-center gap-1">
          {shown.map(({ id, name, size, path }) => (
            <Token
              key={id}
              label={name}
              icon={FileText}
              description={`${name} (${formatBytes(size, lang)})`}
              endContent={
                <span className="text-(--color-text-secondary) tabular-nums">{formatBytes(size, lang)}</span>
              }
              onRemove={() => deleteFile(path)}
            />
          ))}
          {reading.map(({ key, name }) => (
            <Token key={key} label={name} icon={<Spinner size="sm" />} />
          ))}
        </div>
      )}
      {isUnread && (
        <StatusMessage
          tone="error"
          action={<Button size="sm" label={t('common.retry')} onClick={handover.readAgain} />}
        >
          {t('ai.assistant.attachments.listFailed')}
        </StatusMessage>
      )}
      {deleteError && <StatusMessage tone="error">{deleteError}</StatusMessage>}
      <AssistantImageGallery
        images={images}
        onRemove={removeImage}
        onRetry={(key) => retryDraftImage(sessionId, key)}
      />
      {images.map(
        ({ key, name, errorKey }) =>
          errorKey && (
            <StatusMessage key={key} tone="error">
              {name}: {t(errorKey)}
            </StatusMessage>
          ),
      )}
      {isOverLimit && (
        <StatusMessage tone="error">
          {t('ai.assistant.images.limit', { count: MAX_COMPOSER_IMAGES })}
        </StatusMessage>
      )}
      {isSeveralBooks && <StatusMessage tone="error">{t('ai.assistant.books.several')}</StatusMessage>}
      {refused.map(({ key, name, refusalKey }) => (
        <StatusMessage
          key={key}
          tone="error"
          action={
            <Button
              size="sm"
              variant="ghost"
              label={t('common.close')}
              onClick={() => dismissDraftFile(sessionId, key)}
            />
          }
        >
          {t(refusalKey, { name })}
        </StatusMessage>
      ))}
    </div>
  )
}
