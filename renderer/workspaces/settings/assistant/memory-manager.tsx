import { Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { UserMemory } from '../../../../shared/story/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  cn,
  ConfirmDialog,
  ErrorState,
  hidesNews,
  quillVane,
  StatusMessage,
  TaskDialog,
  Textarea,
  useAction,
  useLeaving,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { MemorySource } from './memory-source.tsx'

const NEW = 'new'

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
  const { leave, question } = useLeaving(hasWritten, onClose)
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
  const [text, setText] = useState(memory?.content ?? '')
  /** What the author knows to be stored; null once they know that it was deleted. */
  const [known, setKnown] = useState(memory?.content ?? null)
  const hasNews = known !== (memory?.content ?? null)
  const content = text.trim()
  const saving = useAction(
    async () => {
      const stored = memory && (await quillVane.listUserMemories()).find(({ id }) => id === memory.id)
      if (known !== null && (!stored || hidesNews(known, content, stored.content))) {
        setKnown(stored?.content ?? null)
        return
      }
      if (stored) await quillVane.updateUserMemory({ id: stored.id, content })
      else await quillVane.createUserMemory({ content })
      onSaved()
    },
    memory ? 'settings.aiMemory.editFailed' : 'settings.aiMemory.addFailed',
  )
  return (
    <div className="flex flex-col gap-2">
      <Textarea
        label={t('settings.aiMemory.content')}
        isLabelHidden
        hasAutoFocus
        width="100%"
        placeholder={t('settings.aiMemory.placeholder')}
        value={text}
        unseen={(hasNews && known) || undefined}
        onChange={(typed) => {
          setText(typed)
          onWrite(typed.trim() !== (memory?.content ?? ''))
        }}
      />
      {(saving.error || hasNews) && (
        <StatusMessage tone="error">
          {saving.error ?? t(known === null ? 'settings.aiMemory.isGone' : 'common.unseen')}
        </StatusMessage>
      )}
      <div className="flex justify-end gap-2">
        <Button size="sm" variant="ghost" label={t('common.cancel')} onClick={onCancel} />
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
