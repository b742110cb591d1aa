/*
 * Ties the shared draft of a chapter's note to React. The hook gets the draft, passes what it
 * reads from the chapter to `follow`, and saves when the chapter is left. The component draws the
 * draft's snapshot and hands typing, leaving the field and retrying back to it. The text lives in
 * the draft and not in React state, so it outlasts an unmount.
 */
import { useEffect, useSyncExternalStore } from 'react'
import type { OpenChapter } from '../../../../../shared/novel/index.ts'
import { Button, Heading, Text } from '../../../../kit/index.ts'
import {
  CopyButton,
  ErrorState,
  quillVane,
  StatusMessage,
  Textarea,
  useRead,
  useTranslation,
} from '../../../../shell/index.ts'
import { acquireChapterAuthorNoteDraft } from './author-note-draft.ts'

const MAX_LENGTH = 10_000

/**
 * A read error takes the place of the field only while the note has never been read. When a later
 * read fails, the text stays and can still be edited.
 */
interface AuthorNoteOfChapter {
  draft: ReturnType<typeof acquireChapterAuthorNoteDraft>
  /** Why it can't be said what the chapter has. */
  readError: unknown
  readAgain: () => Promise<void>
}

/** Held by the chapter's header, so that a note which a crash has left is saved as soon as its chapter opens. */
export function useAuthorNote({ id, projectId }: OpenChapter): AuthorNoteOfChapter {
  const draft = acquireChapterAuthorNoteDraft(id)
  const {
    value: stored,
    error: readError,
    refresh: readAgain,
  } = useRead(`chapter note:${id}`, () => quillVane.getChapterNote({ id }), { shows: ['outline'], projectId })
  // Undefined means not read yet and is held back. Null means that the chapter is gone and must
  // get through, as `follow` treats it in its own way.
  useEffect(() => {
    if (stored !== undefined) draft.follow(stored)
  }, [draft, stored])
  // Runs on unmount and when another chapter takes this one's place; the cleanup still holds the
  // draft it was made for.
  useEffect(
    () => () => {
      // What fails is kept, and the next look at the chapter tries again.
      draft.save().catch(() => {})
    },
    [draft],
  )
  return { draft, readError, readAgain }
}

/** What the author says to readers beside the chapter. It saves itself. */
export function ChapterAuthorNote({
  note: { draft, readError, readAgain },
  language,
}: {
  note: AuthorNoteOfChapter
  language: string
}) {
  const { t } = useTranslation()
  // Both are arrow fields, so they work without their object. The snapshot is replaced only when
  // something is published, which keeps React from drawing in a loop.
  const note = useSyncExternalStore(draft.subscribe, draft.getSnapshot)
  const label = t('editor.authorNote.label')
  // A failure needs no handling here, since the draft publishes `hasFailed` and the message below
  // shows it.
  const save = () => void draft.save().catch(() => {})
  return (
    <section>
      <Heading level={4} accessibilityLevel={2}>
        {label}
      </Heading>
      {readError !== undefined && !note.isRead ? (
        <ErrorState className="mt-2" retry={readAgain}>
          {t('editor.authorNote.loadFailed')}
        </ErrorState>
      ) : (
        <Textarea
          label={label}
          isLabelHidden
          autoSize="short"
          lang={language}
          rows={2}
          maxLength={MAX_LENGTH}
          placeholder={t('editor.authorNote.placeholder')}
          isReadOnly={!note.isRead}
          value={note.value}
          onChange={(value) => draft.edit(value)}
          onBlur={save}
          className="mt-2"
        />
      )}
      <Text type="supporting" as="p" className="mt-1">
        {t('editor.authorNote.hint')}
      </Text>
      {note.hasFailed && (
        <StatusMessage
          tone="error"
          className="mt-1"
          action={<Button variant="ghost" size="sm" label={t('common.retry')} onClick={save} />}
        >
          {t('editor.authorNote.saveFailed')}
        </StatusMessage>
      )}
      {note.other !== undefined && (
        <StatusMessage tone="warning" className="mt-1">
          <span className="line-clamp-4">{t('editor.authorNote.other', { text: note.other })}</span>
          <span className="-ms-2.5 flex">
            <CopyButton text={note.other} />
            <Button
              variant="ghost"
              size="sm"
              label={t('editor.kept.discard')}
              onClick={() => draft.dropOther()}
            />
          </span>
        </StatusMessage>
      )}
    </section>
  )
}
