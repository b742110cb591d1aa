/*
 * Collects a book, by choice from the stored sources or by web address, and an optional focus,
 * turns them into a message and goes to the assistant with it. A stored book whose text is gone
 * has to be imported again first: submitting opens the file chooser, and when the import yields
 * that same book the message goes on by itself. The written fields live in an unsaved form, while
 * the choice, the file and the book to be deleted are state of the dialog.
 */
import { useNavigate } from '@tanstack/react-router'
import { FileInput, Trash2 } from 'lucide-react'
import { type FormEvent, useId, useRef, useState } from 'react'
import {
  BOOK_AUTHOR_MAX_CHARS,
  BOOK_TITLE_MAX_CHARS,
  type ReferenceSourceSummary,
} from '../../../../shared/research/index.ts'
import { beginMessage, ImportBookDialog } from '../../../assistant/index.ts'
import { Button, RadioList, RadioListItem, TextInput } from '../../../kit/index.ts'
import {
  ErrorState,
  formatFriendlyDate,
  RequiredChoice,
  RequiredInput,
  RestoredNotice,
  TaskDialog,
  Textarea,
  type UnsavedForm,
  useClock,
  useTranslation,
  useUnsavedForm,
} from '../../../shell/index.ts'
import { type BookToRead, deconstructionMessage, publicAddressOf } from './deconstruction-message.ts'
import { SourceDeletion } from './source-deletion.tsx'
import { useReferenceSources } from './use-reference-sources.ts'

interface DeconstructionCreateDialogProps {
  /** Of the book that is chosen already. */
  revisionId?: string | undefined
  onClose: () => void
}

/**
 * Shares the radio list with the ids of the sources, as the value that stands for a book on the
 * web.
 */
const ON_WEB = 'web'
/**
 * The empty form. Its type also fixes which fields BookOnWeb may read and change.
 */
const NOTHING_WRITTEN = { focus: '', address: '', title: '', author: '' }

/** Prepares the message with which a book is taken apart. */
export function DeconstructionCreateDialog({ revisionId, onClose }: DeconstructionCreateDialogProps) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { sources, failed, refresh, showFirst, more } = useReferenceSources(revisionId)
  const form = useUnsavedForm('quillVane_deconstruction', NOTHING_WRITTEN)
  const { focus, address, title, author } = form.fields
  // The caller names a revision while the list works with source ids, so the one is translated to
  // the other here. Undefined until the sources are there.
  const given = sources?.find((source) => source.revisionId === revisionId)
  // A form that comes back with an address was about a web book, so that choice is restored with
  // it. This also goes before the book given by the caller.
  const [pickedId, setPickedId] = useState(address ? ON_WEB : undefined)
  // The given book counts only until something is picked. It is derived at each render because the
  // sources may arrive after the first one.
  const chosenId = pickedId ?? given?.id
  const formId = useId()
  // While a file is held, the import dialog is mounted over this one.
  const [file, setFile] = useState<File>()
  // The source whose deletion is being asked about; it still exists until SourceDeletion reports
  // that it is done.
  const [deleted, setDeleted] = useState<ReferenceSourceSummary>()
  /** The book whose text is wanted again; with it the message goes on. */
  const wanted = useRef<string>(undefined)
  const chooser = useRef<HTMLInputElement>(null)
  // Undefined for the web choice, and also when the picked id is not in the list, as after a
  // deletion. In that second case the choice counts as missing.
  const chosen = sources?.find(({ id }) => id === chosenId)

  // Called without an id by the import button, which also clears an earlier wish. Otherwise a book
  // wanted once, then imported by the button, would send the message unasked.
  const choose = (sourceId?: string) => {
    wanted.current = sourceId
    chooser.current?.click()
  }
  // The form is not ended here but handed over as onTaken, so what was written is kept until the
  // message is taken. Both ways to a message, submitting and importing again, end in this
  // function.
  const goOn = (book: BookToRead) => {
    const { text, references } = deconstructionMessage(book, focus, t)
    beginMessage(text, { scopeType: 'global' }, { references, onTaken: form.end })
    onClose()
    void navigate({ to: '/ai-assistant' })
  }
  const submit = (event: FormEvent) => {
    // Keeps the browser from submitting the form itself and loading the page anew.
    event.preventDefault()
    const url = publicAddressOf(address)
    // Without a usable address nothing is sent and the dialog stays open; BookOnWeb shows the
    // fault at the field.
    if (chosenId === ON_WEB) return url && goOn({ kind: 'web', url, title, bookAuthor: author })
    // A local book goes on only with its text. For one without it the file chooser opens, with its
    // id remembered as wanted.
    if (chosen?.hasText) goOn({ kind: 'local', ...chosen })
    else if (chosen) choose(chosen.id)
  }
  return (
    <>
      <TaskDialog
        isOpen
        size="md"
        title={t('deconstruction.create.title')}
        closeLabel={t('common.close')}
        onOpenChange={onClose}
        footer={
          <div className="flex justify-end gap-2">
            <Button
              variant="ghost"
              label={t('common.cancel')}
              onClick={() => {
                // Cancel gives up what was written. Closing the dialog in the other way calls
                // onClose alone and does not end the form.
                form.end()
                onClose()
              }}
            />
            <Button variant="primary" type="submit" form={formId} label={t('reportReader.continue')} />
          </div>
        }
      >
        <RestoredNotice form={form} />
        <form id={formId} className="flex flex-col gap-4" onSubmit={submit}>
          <section>
            <header className="flex min-h-7 items-center">
              <h3 className="grow text-[14px] leading-5 font-medium">{t('deconstruction.create.which')}</h3>
              <Button
                variant="ghost"
                size="sm"
                icon={FileInput}
                label={t('deconstruction.create.import')}
                onClick={() => choose()}
              />
              <input
                ref={chooser}
                type="file"
                hidden
                accept=".epub,.docx,.txt,.md"
                onChange={({ target }) => {
                  // Read before the value is emptied below, which also empties the input's list of
                  // files. The File itself stays usable in the state.
                  setFile(target.files?.[0])
                  // The same file may be chosen again.
                  target.value = ''
                }}
              />
            </header>
            {failed && <ErrorState retry={refresh}>{t('common.error.server')}</ErrorState>}
            {sources?.length === 0 && (
              <p className="border-t border-(--color-border) py-3 text-(--color-text-secondary)">
                {t('deconstruction.create.empty')}
              </p>
            )}
            {(sources || failed) && (
              <RequiredChoice isMissing={!chosen && chosenId !== ON_WEB}>
                {(status) => (
                  <RadioList
                    label={t('deconstruction.create.which')}
                    isLabelHidden
                    value={chosenId ?? ''}
                    status={status}
                    onChange={setPickedId}
                    className="border-b border-(--color-border)"
                  >
                    {sources?.map((source) => (
                      <RadioListItem
                        key={source.id}
                        value={source.id}
                        aria-label={source.title}
                        label={
                          <>
                            <span className="manuscript font-semibold">{source.title}</span>{' '}
                            <span className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
                              {source.bookAuthor}
                            </span>
                          </>
                        }
                        description={<SourceFacts source={source} />}
                        endContent={
                          <Button
                            variant="ghost"
                            size="sm"
                            isIconOnly
                            icon={Trash2}
                            label={t('deconstruction.create.delete', { title: source.title })}
                            onClick={() => setDeleted(source)}
                          />
                        }
                        className="border-t border-(--color-border) py-2"
                      />
                    ))}
                    <RadioListItem
                      value={ON_WEB}
                      label={t('deconstruction.create.web')}
                      description={t('deconstruction.tips.webNotice')}
                      className="border-t border-(--color-border) py-2"
                    />
                  </RadioList>
                )}
              </RequiredChoice>
            )}
            {more && (
              <Button
                variant="ghost"
                size="sm"
                label={t('deconstruction.create.more')}
                isLoading={more.isPending}
                onClick={() => void more.run()}
              />
            )}
          </section>
          {chosenId === ON_WEB && <BookOnWeb form={form} />}
          <Textarea
            label={t('deconstruction.create.focus')}
            width="100%"
            rows={2}
            maxLength={2000}
            value={focus}
            onChange={(text) => form.change({ focus: text })}
          />
          <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
            {t('deconstruction.create.hint')}
          </p>
        </form>
      </TaskDialog>
      {file && (
        <ImportBookDialog
          given={file}
          onClose={() => setFile(undefined)}
          onImported={(source) => {
            setFile(undefined)
            // Picked before the list has been read again, so for a moment the id may match no
            // source.
            setPickedId(source.id)
            // If s1 was wanted and the import yields s1, the message goes on at once. If it yields
            // s2, that book is only picked and brought into the list, and the author still has to
            // submit.
            if (wanted.current === source.id) goOn({ kind: 'local', ...source })
            else void showFirst(source.revisionId)
          }}
        />
      )}
      {deleted && (
        <SourceDeletion
          source={deleted}
          onDone={() => {
            setDeleted(undefined)
            // The list is read again so that the deleted source leaves it.
            void refresh()
          }}
          onCancel={() => setDeleted(undefined)}
        />
      )}
    </>
  )
}

/**
 * The fields for a web book. They write to the form of the dialog, so their text survives a switch
 * to a stored book and back. Only the address is required; title and author may stay empty.
 */
function BookOnWeb({ form }: { form: UnsavedForm<typeof NOTHING_WRITTEN> }) {
  const { t } = useTranslation()
  const { address, title, author } = form.fields
  // Shared by the three inputs. An address and names gain nothing from spelling marks or the
  // browser's suggestions.
  const field = { width: '100%', autoComplete: 'off', hasSpellCheck: false } as const
  return (
    <>
      <RequiredInput
        {...field}
        inputMode="url"
        label={t('deconstruction.create.address')}
        value={address}
        fault={publicAddressOf(address) ? undefined : t('deconstruction.create.addressInvalid')}
        onChange={(text) => form.change({ address: text })}
      />
      <div className="grid grid-cols-2 gap-3">
        <TextInput
          {...field}
          label={t('import.dialog.titleLabel')}
          maxLength={BOOK_TITLE_MAX_CHARS}
          value={title}
          onChange={(text) => form.change({ title: text })}
        />
        <TextInput
          {...field}
          label={t('ai.assistant.books.author')}
          maxLength={BOOK_AUTHOR_MAX_CHARS}
          value={author}
          onChange={(text) => form.change({ author: text })}
        />
      </div>
    </>
  )
}

/**
 * The line below a book's title. It reads the clock through a hook, so the hooks must stay above
 * the early return.
 */
function SourceFacts({ source }: { source: ReferenceSourceSummary }) {
  const { t, lang } = useTranslation()
  const now = useClock()
  // Without its text the length and the date give way to this notice, which tells why submitting
  // will ask for a file.
  if (!source.hasText) return t('deconstruction.create.textGone')
  // The length is grouped for the language in use: 120000 becomes "120,000" in English. The three
  // parts are then joined by middle dots.
  return [
    t('deconstruction.create.chapters', { count: source.chapterCount }),
    t('ai.assistant.books.length', { count: source.charCount.toLocaleString(lang) }),
    formatFriendlyDate(source.createdAt, t, now),
  ].join(' · ')
}
