/*
 * Shows one kept text at a time, the last in the list, with buttons to copy it or let it go, and
 * draws nothing once the list is empty. The list is read again whenever `followKeptTexts` calls
 * back and after a discard. Mounting it also starts the taking up of notes that an earlier page
 * could not save.
 */
import { useEffect, useState } from 'react'
import { dropKeptText, followKeptTexts, readKeptTexts } from '../../../editor/index.ts'
import { Button } from '../../../kit/index.ts'
import { CopyButton, StatusMessage, useTranslation } from '../../../shell/index.ts'
import { takeUpLeftNotes } from './notes/author-note-draft.ts'

const EXCERPT = 24

/** Text that had no chapter left to be saved in, until the author has taken it or let it go. */
export function KeptTextNotice() {
  const { t } = useTranslation()
  const [kept, setKept] = useState(readKeptTexts)
  useEffect(() => followKeptTexts(() => setKept(readKeptTexts())), [])
  useEffect(() => {
    // One failing read ends the whole round, so the notes behind it wait for the next mount.
    takeUpLeftNotes().catch((error: unknown) => console.error('Notes of an earlier time wait:', error))
  }, [])
  const latest = kept.at(-1)
  if (!latest) return null
  const { chapterId, text } = latest
  return (
    <StatusMessage
      tone="warning"
      action={
        <>
          <CopyButton text={text} label={t('editor.kept.copy')} />
          <Button
            variant="ghost"
            size="sm"
            label={t('editor.kept.discard')}
            onClick={() => {
              dropKeptText(chapterId)
              setKept(readKeptTexts())
            }}
          />
        </>
      }
    >
      {t('editor.kept.message', { text: text.trim().slice(0, EXCERPT) })}
    </StatusMessage>
  )
}
