import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { registerEditorSave } from '../../shell/index.ts'
import { useChapterDurability } from './use-chapter-durability.ts'

test('whoever saves by hand hears also of what another chapter could not save', async () => {
  const { result } = renderHook(() => useChapterDurability(undefined))
  act(() => result.current.handleSaveStatus('saved'))
  const stop = registerEditorSave(() => Promise.reject(new Error('EDITOR_SAVE_FAILED')))
  expect(await act(() => result.current.handleSaveDraftManually())).toBe(false)
  expect(result.current.saving.getSnapshot().saveState).toBe('error')
  stop()
  expect(await act(() => result.current.handleSaveDraftManually())).toBe(true)
  expect(result.current.saving.getSnapshot().saveState).toBe('saved')
})
