/*
 * Walks one draft through a change of owners, from mei to nobody, back to mei and then to lin. The
 * order of the steps matters, since the later expectations rest on what the earlier ones left in
 * storage.
 */
import { renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { keepUnsaved, selectAccountStorage } from '../../shell/index.ts'
import { takeOverHomeDrafts, useHomeDraft } from './home-drafts.ts'

vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: { keepUnsavedTexts: async () => {} } }))

test('what is written before signing in joins what its author had left in the account', () => {
  // Mounts a new hook each time, so its text is read from storage and not from the state of an
  // earlier one.
  const open = () => renderHook(() => useHomeDraft('quillVane_firstIdea')).result.current
  selectAccountStorage('mei')
  keepUnsaved('quillVane_firstIdea', 'A lighthouse')
  selectAccountStorage(null)
  expect(open().text).toBe('')
  open().onChange('A storm')

  selectAccountStorage('mei')
  const shown = open()
  expect(shown.text).toBe('A lighthouse\n\nA storm')
  // Taking over a second time must not add the storm again.
  takeOverHomeDrafts()
  expect(open().text).toBe('A lighthouse\n\nA storm')
  shown.end('A lighthouse\n\nA storm')
  expect(open().text).toBe('')
  selectAccountStorage('lin')
  expect(open().text).toBe('')
})
