/*
 * Lets a picked book file be checked, named and committed, with its chapters listed before that.
 * The dialog keeps no state itself: useReferenceImport stages the file, works out title and author
 * and says when a commit is possible, and the controls call back into it. The chapters of the
 * preview go to a windowed list, so that a long book does not put all its rows into the page. A
 * successful commit ends in onImported, while closing or cancelling calls onClose.
 */
import { useMemo } from 'react'
import {
  BOOK_AUTHOR_MAX_CHARS,
  BOOK_TITLE_MAX_CHARS,
  chapterNumbers,
  chaptersAmong,
  type ReferencePreview,
  type ReferenceSourceSummary,
} from '../../../../shared/research/index.ts'
import { Button, Heading, Text, TextInput, useWindowedRows } from '../../../kit/index.ts'
import { FileButton, StatusMessage, TaskDialog, useTranslation } from '../../../shell/index.ts'
import { useReferenceImport } from './use-reference-import.ts'

interface ImportBookDialogProps {
  /**
   * Only the file to start with: the hook puts it into state at the first render, so another one
   * passed later changes nothing unless the dialog is mounted anew.
   */
  given: File
  onClose: () => void
  onImported: (source: ReferenceSourceSummary) => void
}

/** Shows how a book divides into chapters before the assistant reads it. */
export function ImportBookDialog({ given, onClose, onImported }: ImportBookDialogProps) {
  const { t, lang } = useTranslation()
  const book = useReferenceImport(given, onImported)
  const { file, preview, isKnown, isReading, refusalKey, commit } = book
  // A running commit cannot be left from here: the purpose turns to required, the close label
  // goes, Cancel is disabled and a request to close is ignored.
  const isDisabled = commit.isPending
  // Shared by both name fields. A known book locks them too, because the commit then uses the
  // names it already has, and typed ones would be dropped.
  const field = {
    width: '100%',
    isDisabled: isDisabled || isKnown,
    hasSpellCheck: false,
    autoComplete: 'off',
  }
  // A refusal and a preview never show together: a preview needs the status ready, a refusal needs
  // a failed one or a file over the size limit, which is never staged. The heading counts what
  // chaptersAmong returns, but the list gets all entries of the preview.
  return (
    <TaskDialog
      isOpen
      size="md"
      purpose={isDisabled ? 'required' : 'form'}
      title={t('ai.assistant.books.import')}
      closeLabel={isDisabled ? undefined : t('common.close')}
      onOpenChange={() => {
        if (!isDisabled) onClose()
      }}
      footer={
        <div className="flex justify-end gap-2">
          <Button
            variant="ghost"
            label={t('import.dialog.cancel')}
            isDisabled={isDisabled}
            onClick={onClose}
          />
          <Button
            variant="primary"
            label={t('import.dialog.commit')}
            isDisabled={!book.canCommit}
            isLoading={isDisabled}
            onClick={() => void commit.run()}
          />
        </div>
      }
    >
      <div className="flex flex-col gap-4">
        <div>
          <FileButton
            file={file}
            accept=".epub,.docx,.txt,.md"
            isDisabled={isDisabled}
            onPick={book.changeFile}
          />
          <Text type="supporting" as="p" className="mt-1.5">
            {t('ai.assistant.books.inMemory')}
          </Text>
        </div>
        <div>
          <div className="grid grid-cols-2 gap-4">
            <TextInput
              {...field}
              label={t('import.dialog.titleLabel')}
              maxLength={BOOK_TITLE_MAX_CHARS}
              value={book.title}
              onChange={book.setTitle}
            />
            <TextInput
              {...field}
              label={t('ai.assistant.books.author')}
              data-autofocus=""
              maxLength={BOOK_AUTHOR_MAX_CHARS}
              value={book.bookAuthor}
              onChange={book.setBookAuthor}
            />
          </div>
          {isKnown && (
            <Text type="supporting" as="p" className="mt-1.5">
              {t('ai.assistant.books.known')}
            </Text>
          )}
        </div>
        {commit.error && <StatusMessage tone="error">{commit.error}</StatusMessage>}
        {refusalKey && <StatusMessage tone="error">{t(refusalKey, { name: file.name })}</StatusMessage>}
        {isReading && <StatusMessage tone="working">{t('common.loading')}</StatusMessage>}
        {preview && (
          <section aria-labelledby="book-chapters">
            <Heading level={4} accessibilityLevel={3} id="book-chapters" aria-live="polite">
              {t('import.dialog.detected', { count: chaptersAmong(preview.chapters).length })} ·{' '}
              {t('ai.assistant.books.length', { count: preview.charCount.toLocaleString(lang) })}
            </Heading>
            <Chapters
              chapters={
                // What has no headings is called as the whole book is.
                preview.structure === 'text'
                  ? preview.chapters.map((chapter) => ({ ...chapter, title: book.title }))
                  : preview.chapters
              }
            />
          </section>
        )}
      </div>
    </TaskDialog>
  )
}

const ROW_HEIGHT = 54

function Chapters({ chapters }: Pick<ReferencePreview, 'chapters'>) {
  const { t, lang } = useTranslation()
  // Works on the whole list and not on the drawn slice, so a chapter's number does not change with
  // scrolling.
  const numberOf = useMemo(() => chapterNumbers(chapters), [chapters])
  const { listRef, parts, heightOf, rowProps } = useWindowedRows<HTMLOListElement>({
    count: chapters.length,
    rowHeight: ROW_HEIGHT,
  })
  // Each part runs from its first row up to, but without, the row at "to". A drawn part becomes
  // real items, any other a single empty item with the height of its rows, hidden from screen
  // readers. With 0 to 20 drawn and 20 to 300 not, the list holds 21 items.
  return (
    <ol ref={listRef} className="edge-to-edge mt-2 border-t border-(--color-border)">
      {parts.flatMap(({ from, to, isDrawn }) =>
        isDrawn ? (
          chapters.slice(from, to).map(({ ordinal, title, charCount, excerpt }) => (
            <li
              key={ordinal}
              {...rowProps(ordinal)}
              className="grid grid-cols-[auto_minmax(0,1fr)_auto] items-baseline gap-x-3 ps-(--container-padding-inline-start) pe-(--container-padding-inline-end) py-1.5 not-first:border-t not-first:border-(--color-border)"
            >
              <span className="min-w-4 text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
                {numberOf(ordinal)}
              </span>
              <span className="manuscript truncate font-semibold">{title}</span>
              <span className="text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
                {t('ai.assistant.books.length', { count: charCount.toLocaleString(lang) })}
              </span>
              <p className="manuscript col-start-2 col-end-4 line-clamp-2 text-[13px] leading-5 text-(--color-text-secondary)">
                {excerpt}
              </p>
            </li>
          ))
        ) : (
          <li key={`room ${from}`} aria-hidden="true" style={{ height: heightOf({ from, to }) }} />
        ),
      )}
    </ol>
  )
}
