/*
 * Plays two windows within one process: the hook runs on the first copy of the shell, and a second
 * copy, imported afresh, looks at the same stored words. What the second is offered shows whether
 * the first holds them.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { selectAccountStorage } from '../../../shell/index.ts'
import { createAssetForm } from './asset-form.ts'
import { useKeptForm } from './use-kept-form.ts'

vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: { keepUnsavedTexts: async () => {} } }))

test('an asset that is being written in one window is not offered in another', async () => {
  selectAccountStorage('lin')
  const open = () =>
    renderHook(() =>
      useKeptForm('new character tides', undefined, () => createAssetForm('character', 'tides')),
    )
  const { result, unmount } = open()
  // Without this the import would return the same module, with the same state.
  vi.resetModules()
  const other = await import('../../../shell/index.ts')
  other.selectAccountStorage('lin')
  await other.watchOtherWindows()
  const offered = () => other.ownUnsaved('quillVane_assetForm:new character tides').read()

  // The first change both stores the words and takes hold of them.
  act(() => result.current.setForm({ ...result.current.form, name: 'Wren' }))
  // Polled, because locks are granted asynchronously.
  await expect.poll(offered).toBeUndefined()
  // Whatever closes the window in the middle leaves the words to the others.
  unmount()
  await expect.poll(offered).toMatchObject({ value: { changes: { name: 'Wren' } } })
  // So does one that only shows them.
  const holds = vi.spyOn(navigator.locks, 'request')
  // The restored form differs from the opened one, yet it is held only after setForm is called.
  expect(open().result.current.form.name).toBe('Wren')
  expect(holds).not.toHaveBeenCalled()
})
