import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { selectAccountStorage } from '../account/account-storage.ts'
import { useUnsavedForm } from './use-unsaved-form.ts'

vi.mock('../quill-vane.ts', () => ({ quillVane: { keepUnsavedTexts: async () => {} } }))

test('what one window hears or closes leaves the words of another', () => {
  selectAccountStorage('mei')
  const open = () => renderHook(() => useUnsavedForm('note', { note: 'Fog' }, ['note'])).result
  const [idle, writing] = [open(), open()]
  act(() => writing.current.change({ note: 'Fog and rain' }))
  act(() => void idle.current.catchUp({ note: 'Fog' }))
  expect(open().current.fields.note).toBe('Fog and rain')
  act(() => idle.current.end())
  const later = open()
  expect(later.current.fields.note).toBe('Fog and rain')
  act(() => later.current.end())
  expect(open().current.fields.note).toBe('Fog')
})
