import { useNavigate } from '@tanstack/react-router'
import { FileInput, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import type { ReferenceSourceSummary } from '../../../../shared/research/index.ts'
import { beginMessage, ImportBookDialog } from '../../../assistant/index.ts'
import { Button, RadioList, RadioListItem } from '../../../kit/index.ts'
import {
  ErrorState,
  formatFriendlyDate,
  RestoredNotice,
  TaskDialog,
  Textarea,
  useClock,
  useLength,
  useTranslation,
  useUnsavedForm,
} from '../../../shell/index.ts'
import { deconstructionMessage } from './deconstruction-message.ts'
import { SourceDeletion } from './source-deletion.tsx'
import { useReferenceSources } from './use-reference-sources.ts'

/** Prepares the message with which a book is taken apart. */
export function DeconstructionCreateDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { sources, failed, refresh, more } = useReferenceSources()
  const form = useUnsavedForm('quillVane_deconstruction', { focus: '' })
  const [chosenId, setChosenId] = useState<string>()
  const [file, setFile] = useState<File>()
  const [deleted, setDeleted] = useState<ReferenceSourceSummary>()
  /** The book whose text is wanted again; with it the message goes on. */
  const wanted = useRef<string>(undefined)
  const chooser = useRef<HTMLInputElement>(null)
  const chosen = sources?.find(({ id }) => id === chosenId)

  const choose = (sourceId?: string) => {
    wanted.current = sourceId
    chooser.current?.click()
  }
  const goOn = (source: ReferenceSourceSummary) => {
    const { text, references } = deconstructionMessage(source, form.fields.focus, t)
    beginMessage(text, { scopeType: 'global' }, { references, onTaken: form.end })
    onClose()
    void navigate({ to: '/ai-assistant' })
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
                form.end()
                onClose()
              }}
            />
            <Button
              variant="primary"
              label={t('reportReader.continue')}
              isDisabled={!chosen}
              onClick={() => {
                if (chosen?.hasText) goOn(chosen)
                else if (chosen) choose(chosen.id)
              }}
            />
          </div>
        }
      >
        <RestoredNotice form={form} />
        <div className="flex flex-col gap-4">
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
                  setFile(target.files?.[0])
                  // The same file may be chosen again.
                  target.value = ''
                }}
              />
            </header>
            {failed && !sources && (
              <ErrorState action={<Button size="sm" label={t('common.retry')} clickAction={refresh} />}>
                {t('common.error.server')}
              </ErrorState>
            )}
            {sources?.length === 0 && (
              <p className="border-y border-(--color-border) py-3 text-(--color-text-secondary)">
                {t('deconstruction.create.empty')}
              </p>
            )}
            {sources && sources.length > 0 && (
              <RadioList
                label={t('deconstruction.create.which')}
                isLabelHidden
                value={chosenId ?? ''}
                onChange={setChosenId}
                className="border-b border-(--color-border)"
              >
                {sources.map((source) => (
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
              </RadioList>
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
          <Textarea
            label={t('deconstruction.create.focus')}
            width="100%"
            rows={2}
            maxLength={2000}
            value={form.fields.focus}
            onChange={(focus) => form.change({ focus })}
          />
          <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
            {t('deconstruction.create.hint')}
          </p>
        </div>
      </TaskDialog>
      {file && (
        <ImportBookDialog
          given={file}
          onClose={() => setFile(undefined)}
          onImported={(source) => {
            setFile(undefined)
            setChosenId(source.id)
            if (wanted.current === source.id) goOn(source)
            else void refresh()
          }}
        />
      )}
      {deleted && (
        <SourceDeletion
          source={deleted}
          onDone={() => {
            setDeleted(undefined)
            void refresh()
          }}
          onCancel={() => setDeleted(undefined)}
        />
      )}
    </>
  )
}

function SourceFacts({ source }: { source: ReferenceSourceSummary }) {
  const { t } = useTranslation()
  const length = useLength()
  const now = useClock()
  if (!source.hasText) return t('deconstruction.create.textGone')
  return [
    t('deconstruction.create.chapters', { count: source.chapterCount }),
    length(source.charCount, undefined),
    formatFriendlyDate(source.createdAt, t, now),
  ].join(' · ')
}
