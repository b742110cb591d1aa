import { Pencil, Plus, Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { UserMemory } from '../../../../shared/story/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  cn,
  ConfirmDialog,
  dropUnsaved,
  ErrorState,
  quillVane,
  StatusMessage,
  TaskDialog,
  Textarea,
  useAction,
  useLeaving,
  useRead,
  useTranslation,
  useUnsavedForm,
} from '../../../shell/index.ts'
import { MemorySource } from './memory-source.tsx'

const NEW = 'new'

const textKeyOf = (written: UserMemory | typeof NEW) =>
  `quillVane_memory:${written === NEW ? NEW : written.id}`

interface UserMemoryManagerProps {
  onClose: () => void
}

/** The author's wishes for all novels: each can be added, changed and deleted. */
export function UserMemoryManager({ onClose }: UserMemoryManagerProps) {
  const { t } = useTranslation()
  const {
    value: stored,
    error,
    refresh,
  } = useRead('user-memories', () => quillVane.listUserMemories(), { shows: ['memories'] })
  /** The one that is being written, as it was when that began. */
  const [written, setWritten] = useState<UserMemory | typeof NEW>()
  // Deleted elsewhere, it still holds what the author has typed.
  const isLost = written && written !== NEW && stored?.every(({ id }) => id !== written.id)
  const memories = isLost ? [...stored!, written] : stored
  /** It says something that is not saved. */
  const [hasWritten, setHasWritten] = useState(false)
  const { leave, question } = useLeaving(hasWritten, () => {
    if (written) dropUnsaved(textKeyOf(written))
    onClose()
  })
  const [deleted, setDeleted] = useState<UserMemory>()
  const stopWriting = () => {
    setWritten(undefined)
    setHasWritten(false)
  }
  const changed = () => {
    stopWriting()
    setDeleted(undefined)
  }
  const deletion = useAction(async (id: string) => {
    await quillVane.deleteUserMemory(id)
    changed()
  }, 'settings.aiMemory.deleteFailed')
  // One at a time: another one would take the place of what is being written.
  const className = cn(written !== undefined && 'invisible')
  const button = { variant: 'ghost', size: 'sm', isIconOnly: true, className } as const

  return (
    <TaskDialog
      isOpen
      size="md"
      onOpenChange={leave}
      closeLabel={t('common.close')}
      title={t('settings.aiMemory.manageTitle')}
      description={t('settings.aiMemory.manageDescription')}
    >
      <div className="flex flex-col gap-3">
        {error !== undefined && !memories && (
          <ErrorState action={<Button size="sm" label={t('common.retry')} onClick={() => void refresh()} />}>
            {t('settings.aiMemory.summaryUnavailable')}
          </ErrorState>
        )}
        {memories?.length === 0 && written === undefined && (
          <p className="text-(--color-text-secondary)">{t('settings.aiMemory.empty')}</p>
        )}
        <ul className="flex flex-col divide-y divide-(--color-border)">
          {memories?.map((memory) => (
            <li key={memory.id} className="py-3 first:pt-0">
              {written !== NEW && written?.id === memory.id ? (
                <MemoryEditor
                  memory={written}
                  onWrite={setHasWritten}
                  onSaved={changed}
                  onCancel={stopWriting}
                />
              ) : (
                <div className="flex items-start gap-2">
                  <div className="min-w-0 grow">
                    <p className="wrap-anywhere whitespace-pre-wrap select-text">{memory.content}</p>
                    <MemorySource provenance={memory.provenance} />
                  </div>
                  <Button
                    {...button}
                    icon={Pencil}
                    label={t('common.edit')}
                    onClick={() => setWritten(memory)}
                  />
                  <Button
                    {...button}
                    icon={Trash2}
                    label={t('common.delete')}
                    onClick={() => setDeleted(memory)}
                  />
                </div>
              )}
            </li>
          ))}
        </ul>
        {written === NEW ? (
          <MemoryEditor onWrite={setHasWritten} onSaved={changed} onCancel={stopWriting} />
        ) : (
          <Button
            className={cn('self-start', className)}
            variant="secondary"
            icon={Plus}
            label={t('settings.aiMemory.add')}
            onClick={() => setWritten(NEW)}
          />
        )}
      </div>
      {question}
      {deleted && (
        <ConfirmDialog
          open
          title={t('settings.aiMemory.deleteQuestion')}
          description={deleted.content}
          confirmLabel={t('common.delete')}
          cancelLabel={t('common.cancel')}
          pending={deletion.isPending}
          error={deletion.error}
          onConfirm={() => void deletion.run(deleted.id)}
          onCancel={() => {
            deletion.clearError()
            setDeleted(undefined)
          }}
        />
      )}
    </TaskDialog>
  )
}

interface MemoryEditorProps {
  /** Without one, another is written. */
  memory?: UserMemory
  /** Hears whether anything would be lost. */
  onWrite: (hasWritten: boolean) => void
  onSaved: () => void
  onCancel: () => void
}

function MemoryEditor({ memory, onWrite, onSaved, onCancel }: MemoryEditorProps) {
  const { t } = useTranslation()
  const form = useUnsavedForm(textKeyOf(memory ?? NEW), { content: memory?.content ?? '' }, ['content'])
  const content = form.fields.content.trim()
  const hasWritten = form.changes.content !== undefined
  useEffect(() => onWrite(hasWritten), [onWrite, hasWritten])
  /** The author knows that somebody has deleted it. */
  const [isGone, setGone] = useState(false)
  const readStored = async () => (await quillVane.listUserMemories()).find(({ id }) => id === memory?.id)
  const saving = useAction(
    async () => {
      if (memory && !isGone && !(await readStored())) return setGone(true)
      const saved =
        memory && !isGone
          ? await form.save(
              (changes, before) => quillVane.updateUserMemory({ id: memory.id, ...changes, before }),
              async () => ({ content: (await readStored())?.content ?? '' }),
            )
          : await quillVane.createUserMemory({ content })
      if (!saved) return
      form.end()
      onSaved()
    },
    memory ? 'settings.aiMemory.editFailed' : 'settings.aiMemory.addFailed',
  )
  const trouble = isGone ? 'settings.aiMemory.isGone' : form.unseen.content && 'common.unseen'
  return (
    <div className="flex flex-col gap-2">
      <Textarea
        label={t('settings.aiMemory.content')}
        isLabelHidden
        hasAutoFocus
        width="100%"
        placeholder={t('settings.aiMemory.placeholder')}
        value={form.fields.content}
        unseen={form.unseen.content}
        onChange={(typed) => form.change({ content: typed })}
      />
      {(saving.error || trouble) && (
        <StatusMessage tone="error">{saving.error ?? (trouble && t(trouble))}</StatusMessage>
      )}
      <div className="flex justify-end gap-2">
        <Button
          size="sm"
          variant="ghost"
          label={t('common.cancel')}
          onClick={() => {
            form.end()
            onCancel()
          }}
        />
        <Button
          size="sm"
          variant="primary"
          label={t('common.save')}
          isDisabled={!content}
          isLoading={saving.isPending}
          onClick={() => void saving.run()}
        />
      </div>
    </div>
  )
}
