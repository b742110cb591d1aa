/*
 * Draws the dialog that leads from a picked file to an imported novel. The state of the import
 * lives in `useManuscriptImport`, whose whole result is handed to `FileChoice` and `Division`; the
 * dialog derives from it what to show and whether it may be closed. The author picks a file,
 * adjusts title, language or pattern, and edits the chapters found. The commit button then has the
 * form validated before it calls `commit`.
 */
import { useId, useRef } from 'react'
import { PROJECT_LANGUAGES } from '../../../shared/novel/index.ts'
import { Button, Heading, Text, TextInput } from '../../kit/index.ts'
import {
  FileButton,
  PROJECT_LANGUAGE_OPTIONS,
  RequiredChoice,
  RequiredFields,
  RequiredInput,
  Selector,
  StatusMessage,
  TaskDialog,
  useLeaving,
  useRequired,
  useTranslation,
} from '../../shell/index.ts'
import { countChapters, FoundChapters } from './found-chapters.tsx'
import { useManuscriptImport } from './use-manuscript-import.ts'

interface ImportNovelDialogProps {
  onClose: () => void
  onImported: (projectId: string) => void
}

type Import = ReturnType<typeof useManuscriptImport>

export function ImportNovelDialog({ onClose, onImported }: ImportNovelDialogProps) {
  const { t } = useTranslation()
  const novel = useManuscriptImport(onImported)
  const { file, phase, error, edits, chapters, untitled } = novel
  // Stays true after a successful commit, because the hook returns to `idle` only on failure. The
  // dialog is thus locked until its owner removes it in answer to `onImported`.
  const isCommitting = phase === 'committing'
  const isLoading = phase === 'reading' || phase === 'previewing'
  // Shown at the pattern field itself, and therefore kept out of the general error message below.
  const isBadPattern = error === 'import.dialog.badPattern'
  // Compares the edits with what a fresh preview sets up: nothing joined, titles as found, title
  // pages left out. Without the comparison with `isTitlePage`, a manuscript with a title page
  // would count as edited before anyone touched it. Typing a found title back in makes its chapter
  // unedited again.
  const isEdited = edits.some(
    ({ title, mergeWithPrevious, isLeftOut }, index) =>
      mergeWithPrevious ||
      title !== chapters[index]?.title ||
      isLeftOut !== (chapters[index]?.isTitlePage ?? false),
  )
  // The highest number is also the count in the heading: undefined, 1, undefined, 2 reads as 2
  // chapters, and a list where all are left out as 0.
  const orders = countChapters(edits)
  // The commit button stands in the footer, outside the form, and reaches its validation through
  // this ref.
  const fields = useRef<HTMLFormElement>(null)
  // The close control and Cancel both go through `leave`, so edits are treated alike on either way
  // out.
  const { leave, question } = useLeaving(isEdited, onClose)
  return (
    <TaskDialog
      isOpen
      size="md"
      purpose={isCommitting ? 'required' : 'form'}
      aria-busy={isCommitting}
      title={t('import.dialog.title')}
      closeLabel={isCommitting ? undefined : t('common.close')}
      onOpenChange={() => {
        // A commit under way cannot be called back from here, and once the dialog is gone
        // `onImported` would not be called for it.
        if (!isCommitting) leave()
      }}
      footer={
        <div className="flex items-center justify-end gap-2">
          {untitled !== -1 && (
            <StatusMessage tone="warning" className="me-auto">
              {t('import.dialog.untitledChapter', { index: orders[untitled] ?? untitled + 1 })}
            </StatusMessage>
          )}
          <Button
            variant="ghost"
            label={t('import.dialog.cancel')}
            isDisabled={isCommitting}
            onClick={leave}
          />
          <Button
            variant="primary"
            label={t('import.dialog.commit')}
            isDisabled={!novel.isSettled}
            isLoading={isCommitting}
            onClick={() => {
              // `reportValidity` leads the author to the first invalid field and returns false, so
              // nothing is sent while a title or the file is missing. That is why the button stays
              // enabled in those cases: `isSettled` also holds without a file or after an error.
              if (fields.current?.reportValidity()) void novel.commit()
            }}
          />
        </div>
      }
    >
      <RequiredFields ref={fields} className="flex flex-col gap-4">
        <FileChoice novel={novel} isDisabled={isCommitting} />
        {file && <Division novel={novel} isDisabled={isCommitting} />}
        {chapters.some(({ hasLook }) => hasLook) && (
          <StatusMessage tone="warning">{t('import.dialog.staysBehind')}</StatusMessage>
        )}
        {error && !isBadPattern && <StatusMessage tone="error">{t(error)}</StatusMessage>}
        {/* Holds its room while the chapters are looked for again, or the dialog would jump at every key. */}
        {(isLoading || isBadPattern || edits.length > 0) && (
          <section aria-labelledby="found-chapters" className="min-h-[25dvh]">
            {isLoading && <StatusMessage tone="working">{t('common.loading')}</StatusMessage>}
            {!isLoading && edits.length > 0 && (
              <>
                <Heading level={4} accessibilityLevel={3} id="found-chapters" aria-live="polite">
                  {t('import.dialog.detected', {
                    count: Math.max(0, ...orders.map((order) => order ?? 0)),
                  })}
                </Heading>
                <RequiredChoice isMissing={edits.every(({ isLeftOut }) => isLeftOut)}>
                  <FoundChapters
                    chapters={chapters}
                    edits={edits}
                    untitled={untitled}
                    language={novel.language}
                    isDisabled={isCommitting}
                    onEdit={novel.updateChapter}
                  />
                </RequiredChoice>
              </>
            )}
          </section>
        )}
      </RequiredFields>
      {question}
    </TaskDialog>
  )
}

/**
 * Only narrows what the file picker offers. A file whose content does not fit its extension is
 * turned down when it is read.
 */
const ACCEPTED =
  '.txt,.md,.docx,text/plain,text/markdown,application/vnd.openxmlformats-officedocument.wordprocessingml.document'

function FileChoice({ novel, isDisabled }: { novel: Import; isDisabled: boolean }) {
  const { t } = useTranslation()
  const { file, manuscript, chapters, error, selectFile } = novel
  // Without chapters the file counts as missing, and validation leads back to it. After a failed
  // commit the chapters are still there, so the file stays valid and the same import can be tried
  // again. A bad pattern is excepted because the pattern field has to change, not the file.
  const isUnreadable = chapters.length === 0 && error !== undefined && error !== 'import.dialog.badPattern'
  return (
    <div>
      <RequiredChoice isMissing={!file || isUnreadable}>
        <FileButton
          file={file}
          label={t('import.dialog.pickFile')}
          accept={ACCEPTED}
          isDisabled={isDisabled}
          onPick={selectFile}
        />
      </RequiredChoice>
      {manuscript?.encoding && (
        <Text type="supporting" as="p" className="mt-1.5">
          {t('import.dialog.encoding', { encoding: manuscript.encoding })}
        </Text>
      )}
      {manuscript?.lostCharacters && (
        <StatusMessage tone="warning" className="mt-1.5">
          {t('import.dialog.lostCharacters', { count: manuscript.lostCharacters })}
        </StatusMessage>
      )}
    </div>
  )
}

/** What the novel is called, and what decides where its chapters begin. */
function Division({ novel, isDisabled }: { novel: Import; isDisabled: boolean }) {
  const { t } = useTranslation()
  const id = useId()
  // Undefined until a file has been read, and again while another is being read. The pattern field
  // shows for `txt` alone, whereas the language hint shows for anything but `docx`, undefined
  // included.
  const format = novel.manuscript?.source.format
  const isBadPattern = novel.error === 'import.dialog.badPattern'
  // Takes part in the form's validation only while the pattern is bad, so that a commit is stopped
  // at this field.
  const pattern = useRequired<HTMLInputElement>(isBadPattern ? t('import.dialog.badPattern') : undefined)
  return (
    <>
      <RequiredInput
        label={t('import.dialog.titleLabel')}
        placeholder={t('import.dialog.titlePlaceholder')}
        width="100%"
        maxLength={500}
        value={novel.title}
        isDisabled={isDisabled}
        hasSpellCheck={false}
        autoComplete="off"
        onChange={novel.setTitle}
      />
      <div className="grid grid-cols-2 items-start gap-4">
        <div>
          <Selector
            label={t('dashboard.createNovel.languageLabel')}
            aria-describedby={`${id}-language`}
            width="100%"
            value={novel.language}
            options={PROJECT_LANGUAGE_OPTIONS}
            isDisabled={isDisabled}
            onChange={(value) => {
              // The lookup narrows the value to a `ProjectLanguage` without a cast; a value that
              // is not in the list changes nothing.
              const language = PROJECT_LANGUAGES.find((known) => known === value)
              if (language) novel.changeLanguage(language)
            }}
          />
          {format !== 'docx' && (
            <Text type="supporting" as="p" id={`${id}-language`} className="mt-1.5">
              {t('import.dialog.languageHint')}
            </Text>
          )}
        </div>
        {format === 'txt' && (
          <div>
            <TextInput
              ref={pattern.field}
              onInvalid={pattern.onInvalid}
              label={t('import.dialog.patternLabel')}
              aria-describedby={`${id}-pattern`}
              placeholder={t('import.dialog.patternPlaceholder')}
              width="100%"
              maxLength={1000}
              value={novel.patternSource}
              status={isBadPattern ? { type: 'error', message: t('import.dialog.badPattern') } : undefined}
              isDisabled={isDisabled}
              hasSpellCheck={false}
              autoComplete="off"
              onChange={novel.changePattern}
              className="[&_input]:font-(family-name:--font-family-code)"
            />
            {!isBadPattern && (
              <Text type="supporting" as="p" id={`${id}-pattern`} className="mt-1.5">
                {t('import.dialog.patternHint')}
              </Text>
            )}
          </div>
        )}
      </div>
      {format === 'docx' && <StatusMessage>{t('import.dialog.docxHint')}</StatusMessage>}
    </>
  )
}
