/*
 * Checks how `useChapterDurability` moves between its states when saving by hand fails and then
 * succeeds, and when local saves and cloud reports take turns.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { ChapterSyncStatus } from '../../../shared/sync/chapter-sync-status.ts'
import { registerEditorSave } from '../../shell/index.ts'
import { useChapterDurability } from './use-chapter-durability.ts'

/**
 * Hoisted because `vi.mock` is lifted above the imports and its factory needs this object.
 */
const api = vi.hoisted(() => ({ onChapterYjsSyncStatus: vi.fn(), getChapterSyncStatus: vi.fn() }))
vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: api }))

test('whoever saves by hand hears also of what another chapter could not save', async () => {
  // With no chapter the effect returns early, so the bare mocks are never called.
  const { result } = renderHook(() => useChapterDurability(undefined))
  act(() => result.current.handleSaveStatus('saved'))
  const stop = registerEditorSave(() => Promise.reject(new Error('EDITOR_SAVE_FAILED')))
  expect(await act(() => result.current.handleSaveDraftManually())).toBe(false)
  expect(result.current.saving.getSnapshot().saveState).toBe('error')
  stop()
  expect(await act(() => result.current.handleSaveDraftManually())).toBe(true)
  expect(result.current.saving.getSnapshot().saveState).toBe('saved')
})

test('what was saved here is owed to the cloud until it is known to be there', async () => {
  const status = { chapterId: 'c', pendingPushCount: 0, lastLocalSaveAt: 5 } as ChapterSyncStatus
  api.onChapterYjsSyncStatus.mockReturnValue(() => {})
  api.getChapterSyncStatus.mockResolvedValue(status)
  const { result } = renderHook(() => useChapterDurability('c'))
  // Lets the mocked first status arrive before anything is expected of it.
  await act(async () => {})
  const owed = () => result.current.saving.getSnapshot().syncStatus?.pendingPushCount
  expect(owed()).toBe(0)
  act(() => result.current.handleLocalSave(7))
  expect(owed()).toBe(1)
  // The report first counts as a local save, which raises the count to 1; its own 0 is set last
  // and wins.
  act(() => void api.onChapterYjsSyncStatus.mock.lastCall![0]({ ...status, lastLocalSaveAt: 7 }))
  expect(owed()).toBe(0)
})
