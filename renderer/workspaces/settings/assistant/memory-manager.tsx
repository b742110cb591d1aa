/*
 * Lets the author manage their memories in a dialog. A fixed store passes listing, creating,
 * updating and deleting to quillVane; the list is read here and handed with the store to
 * MemoryList. MemoryList reports back through onWrite, and what it reports decides whether leaving
 * has something unsaved to deal with.
 */
import { useCallback, useState } from 'react'
import { quillVane, TaskDialog, useLeaving, useRead, useTranslation } from '../../../shell/index.ts'
import { MemoryList, type MemoryStore } from './memory-list.tsx'

interface UserMemoryManagerProps {
  onClose: () => void
}

/**
 * Defined once outside the component, so the store and its list function keep the same identity
 * from render to render.
 */
const STORE: MemoryStore = {
  key: 'quillVane_memory',
  list: () => quillVane.listUserMemories(),
  create: (content) => quillVane.createUserMemory({ content }),
  update: (change) => quillVane.updateUserMemory(change),
  delete: (id) => quillVane.deleteUserMemory(id),
}

/** The author's wishes for all novels: each can be added, changed and deleted. */
export function UserMemoryManager({ onClose }: UserMemoryManagerProps) {
  const { t } = useTranslation()
  const memories = useRead('user-memories', STORE.list, { shows: ['memories'] })
  /** Present while something is written there and not saved. */
  const [giveUp, setGiveUp] = useState<() => void>()
  // A state setter given a function calls it on the old state, so the report is wrapped in an
  // arrow to be stored rather than run.
  const hearUnsaved = useCallback((how: typeof giveUp) => setGiveUp(() => how), [])
  // Unsaved writing is given up first, then the dialog closes; with nothing unsaved the optional
  // call does nothing.
  const { leave, question } = useLeaving(giveUp !== undefined, () => {
    giveUp?.()
    onClose()
  })
  return (
    <TaskDialog
      isOpen
      size="md"
      onOpenChange={leave}
      closeLabel={t('common.close')}
      title={t('settings.aiMemory.manageTitle')}
      description={t('settings.aiMemory.manageDescription')}
    >
      <MemoryList store={STORE} memories={memories} onWrite={hearUnsaved} />
      {question}
    </TaskDialog>
  )
}
