/*
 * Shows a list of memories in which one at a time can be written, be it a new one or one already
 * stored, and asks before it deletes. The list owns which memory is being written and which is up
 * for deletion; the editor owns the text, which is also kept under a key so that it outlasts the
 * page. Stores and loaded memories come from the caller, so the same list serves several kinds.
 * Saving and deleting go to the store, and the list itself changes only when the caller's read
 * does.
 */
import { Pencil, Plus, Trash2 } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import type { UserMemory } from '../../../../shared/story/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  cn,
  ConfirmDialog,
  ErrorState,
  type Read,
  readUnsaved,
  RequiredTextarea,
  StatusMessage,
  useAction,
  useTranslation,
  useUnsavedForm,
} from '../../../shell/index.ts'
import { MemorySource } from './memory-source.tsx'

/** Where memories of one kind are kept. */
export interface MemoryStore<Memory extends UserMemory = UserMemory> {
  /** Begins the keys of what is written there and not saved. */
  key: string
  list: () => Promise<Memory[]>
  /** `gone` was deleted elsewhere while its author went on with it. */
  create: (content: string, gone?: Memory) => Promise<Memory>
  /**
   * `before` is what the change started from, by which a store can tell that somebody else has
   * changed the memory since.
   */
  update: (change: { id: string; content?: string; before: { content?: string } }) => Promise<Memory>
  delete: (id: string) => Promise<unknown>
}

/**
 * Stands in the state and in the key for a memory that has no id yet: with the store key
 * `quillVane_memory`, its text is kept under `quillVane_memory:new`.
 */
const NEW = 'new'

interface MemoryListProps<Memory extends UserMemory> {
  store: MemoryStore<Memory>
  memories: Pick<Read<Memory[]>, 'value' | 'error' | 'refresh'>
  /** What else there is to say of one. */
  renderNote?: (memory: Memory) => ReactNode
  /** As long as something would be lost, hears how to give it up. */
  onWrite?: (giveUp: (() => void) | undefined) => void
}

/** What the assistant keeps in mind: each memory can be added, changed and deleted. */
export function MemoryList<Memory extends UserMemory>({
  store,
  memories: { value: stored, error, refresh },
  renderNote,
  onWrite,
}: MemoryListProps<Memory>) {
  const { t } = useTranslation()
  const keyOf = (id: string) => `${store.key}:${id}`
  /** The one that is being written, as it was when that began. */
  const [written, setWritten] = useState<Memory | typeof NEW | undefined>(() =>
    readUnsaved(keyOf(NEW)) ? NEW : undefined,
  )
  // What was written before the page ended waits in its place.
  const [isResumed, setResumed] = useState(false)
  // Happens once, in the first render that has the list. A new memory already begun takes
  // precedence; otherwise the first stored one with a kept text is opened. The flag is set along
  // with it, or setting state while rendering would go on without end.
  if (stored && !isResumed) {
    setResumed(true)
    setWritten((begun) => begun ?? stored.find(({ id }) => readUnsaved(keyOf(id))))
  }
  // Deleted elsewhere, it still holds what the author has typed.
  const isLost = written && written !== NEW && stored?.every(({ id }) => id !== written.id)
  // Put back at the end, so that its editor still has a row. With [a, b] stored and b being
  // written, a reload that brings only [a] still shows [a, b]; as the row keeps its key, the
  // editor keeps its state.
  const memories = isLost ? [...stored!, written] : stored
  const [deleted, setDeleted] = useState<Memory>()
  const changed = () => {
    setWritten(undefined)
    setDeleted(undefined)
  }
  // If the store throws, `changed` is not reached, so the question stays open and shows the error.
  const deletion = useAction(async (id: string) => {
    await store.delete(id)
    changed()
  }, 'settings.aiMemory.deleteFailed')
  // One at a time: another one would take the place of what is being written.
  const className = cn(written !== undefined && 'invisible')
  // The hidden buttons keep their space, so that the rows don't shift when an editor opens.
  const button = { variant: 'ghost', size: 'sm', isIconOnly: true, className } as const
  const editor = { store, onWrite, onEnd: changed }

  return (
    <div className="flex flex-col gap-3">
      {error !== undefined && !memories && (
        <ErrorState retry={refresh}>{t('settings.aiMemory.summaryUnavailable')}</ErrorState>
      )}
      {memories?.length === 0 && written === undefined && (
        <p className="text-(--color-text-secondary)">{t('settings.aiMemory.empty')}</p>
      )}
      <ul className="flex flex-col divide-y divide-(--color-border)">
        {memories?.map((memory) => (
          <li key={memory.id} className="py-3 first:pt-0">
            {written !== NEW && written?.id === memory.id ? (
              <MemoryEditor {...editor} memory={written} unsavedKey={keyOf(written.id)} />
            ) : (
              <div className="flex items-start gap-2">
                <div className="min-w-0 grow">
                  <p className="wrap-anywhere whitespace-pre-wrap select-text">{memory.content}</p>
                  <MemorySource provenance={memory.provenance} />
                  {renderNote?.(memory)}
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
        <MemoryEditor {...editor} unsavedKey={keyOf(NEW)} />
      ) : (
        <Button
          className={cn('self-start', className)}
          variant="secondary"
          icon={Plus}
          label={t('settings.aiMemory.add')}
          onClick={() => setWritten(NEW)}
        />
      )}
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
            // The action outlives the dialog, so its error would otherwise appear in the question
            // about the next memory.
            deletion.clearError()
            setDeleted(undefined)
          }}
        />
      )}
    </div>
  )
}

interface MemoryEditorProps<Memory extends UserMemory> extends Pick<
  MemoryListProps<Memory>,
  'store' | 'onWrite'
> {
  /** Without one, another is written. */
  memory?: Memory
  unsavedKey: string
  /** It is saved, or its author has given it up. */
  onEnd: () => void
}

function MemoryEditor<Memory extends UserMemory>({
  store,
  memory,
  unsavedKey,
  onWrite,
  onEnd,
}: MemoryEditorProps<Memory>) {
  const { t } = useTranslation()
  const form = useUnsavedForm(unsavedKey, { content: memory?.content ?? '' }, ['content'])
  const content = form.fields.content.trim()
  const hasWritten = form.changes.content !== undefined
  const { end: giveUp } = form
  // The caller holds a way to give up only while there is a change to lose. The cleanup takes it
  // back, so that it can't be called for an editor that has closed.
  useEffect(() => {
    onWrite?.(hasWritten ? giveUp : undefined)
    return () => onWrite?.(undefined)
  }, [onWrite, hasWritten, giveUp])
  /** The author knows that somebody has deleted it. */
  const [isGone, setGone] = useState(false)
  // Asks the store itself, as the list on the page may not have heard of a deletion yet.
  const readStored = async () => (await store.list()).find(({ id }) => id === memory?.id)
  // The kept text goes first; if it stayed, the next visit would open the editor with it again.
  const end = () => {
    giveUp()
    onEnd()
  }
  const saving = useAction(
    async () => {
      // The first save after a deletion elsewhere stores nothing and only tells the author. The
      // next one finds `isGone` set and creates the memory anew from what was typed, handing the
      // deleted one to the store.
      if (memory && !isGone && !(await readStored())) return setGone(true)
      // For a conflict the form also gets a way to read what is stored now. The author then sees
      // that text, and saving once more puts their own in its place.
      const saved =
        memory && !isGone
          ? await form.save(
              (changes, before) => store.update({ id: memory.id, ...changes, before }),
              async () => ({ content: (await readStored())?.content ?? '' }),
            )
          : await store.create(content, memory)
      // Without a saved memory, as after a conflict, the editor stays open with what was typed.
      if (saved) end()
    },
    memory ? 'settings.aiMemory.editFailed' : 'settings.aiMemory.addFailed',
  )
  // A deletion matters more than a text changed elsewhere, and an error of the saving itself is
  // shown before either.
  const trouble = isGone ? 'settings.aiMemory.isGone' : form.unseen.content && 'common.unseen'
  return (
    <form
      className="flex flex-col gap-2"
      onSubmit={(event) => {
        // The browser would otherwise submit the form itself and load the page anew.
        event.preventDefault()
        void saving.run()
      }}
    >
      <RequiredTextarea
        label={t('settings.aiMemory.content')}
        isLabelHidden
        hasAutoFocus
        width="100%"
        placeholder={t('settings.aiMemory.placeholder')}
        value={form.fields.content}
        unseen={form.unseen.content}
        isDisabled={saving.isPending}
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
          isDisabled={saving.isPending}
          onClick={end}
        />
        <Button
          size="sm"
          variant="primary"
          type="submit"
          label={t('common.save')}
          isLoading={saving.isPending}
        />
      </div>
    </form>
  )
}
