/*
 * Mounts `useUnsavedForm` several times under one key, each mount standing for a window, and
 * checks whose words are shown, kept and dropped. The forms meet through the account storage of
 * the page, which is not cleared between tests. So every test takes a key of its own.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { selectAccountStorage } from '../account/account-storage.ts'
import { keepUnsaved, ownUnsaved } from './unsaved-texts.ts'
import { useUnsavedForm } from './use-unsaved-form.ts'
import { isWrittenElsewhere, watchOtherWindows } from './written-elsewhere.ts'

// Accepts what is handed over and keeps none of it, so what a later form finds has not come from
// the disk.
vi.mock('../quill-vane.ts', () => ({ quillVane: { keepUnsavedTexts: async () => {} } }))

test('what one window hears or closes leaves the words of another', () => {
  selectAccountStorage('mei')
  const open = () => renderHook(() => useUnsavedForm('note', { note: 'Fog' }, ['note'])).result
  const [idle, writing] = [open(), open()]
  act(() => writing.current.change({ note: 'Fog and rain' }))
  // This form never had the other's words, so neither catching up nor ending may drop them.
  act(() => void idle.current.catchUp({ note: 'Fog' }))
  expect(open().current.fields.note).toBe('Fog and rain')
  act(() => idle.current.end())
  const later = open()
  expect(later.current.fields.note).toBe('Fog and rain')
  // This one opened with the words and shows them, so its end does remove them.
  act(() => later.current.end())
  expect(open().current.fields.note).toBe('Fog')
})

test('what a closed window has left is offered where the same form is open', async () => {
  selectAccountStorage('mei')
  await watchOtherWindows()
  // A second instance of the module plays the other window. The functions imported above still
  // belong to the first, which is already watching.
  vi.resetModules()
  const other = await import('./written-elsewhere.ts')
  const close = other.holdUnsaved('rules')
  keepUnsaved('rules', { changes: { text: 'Fog and rain' }, before: { text: 'Fog' } })
  await expect.poll(() => isWrittenElsewhere('rules')).toBe(true)
  const { result: form } = renderHook(() => useUnsavedForm('rules', { text: 'Fog' }, ['text']))
  expect(form.current.fields.text).toBe('Fog')
  close()
  await expect.poll(() => form.current.fields.text).toBe('Fog and rain')
  expect(form.current.keptAt).toBeDefined()
  // The other one comes back to its form, and must find its words there.
  const holds = vi.spyOn(navigator.locks, 'request')
  // Showing the words is not yet writing them. A hold taken here would hide them from the window
  // they came from, so the lock is requested only with the first change.
  act(() => void form.current.catchUp({ text: 'Fog' }))
  expect(holds).not.toHaveBeenCalled()
  act(() => form.current.change({ text: 'Fog and snow' }))
  expect(holds).toHaveBeenCalledOnce()
})

test('beside a text stands what another window has for it, until the author has saved theirs', async () => {
  selectAccountStorage('mei')
  ownUnsaved('plan').keep({ changes: { text: 'Fog and rain', title: 'Fog' }, before: {} })
  const mine = ownUnsaved('plan')
  // The first text already has 'plan', so this one goes to a place beside it. Its time is later
  // even within the same millisecond, which is why the form opens with 'Snow'.
  mine.keep({ changes: { text: 'Snow' }, before: { text: '' } })
  const { result: form } = renderHook(() => useUnsavedForm('plan', { text: '', title: '' }, ['text']))
  expect(form.current).toMatchObject({ fields: { text: 'Snow' }, unseen: { text: 'Fog and rain' } })
  await act(() =>
    form.current.save(
      async () => {},
      async () => ({ text: '', title: '' }),
    ),
  )
  expect(form.current.unseen).toEqual({})
})

test('what is typed while a form is being saved is left to save', async () => {
  selectAccountStorage('mei')
  const stored = { text: '' }
  const { result: form } = renderHook(() => useUnsavedForm('letter', stored, ['text']))
  act(() => form.current.change({ text: 'Fog' }))
  // Types while the save is underway. Only 'Fog' was sent, so the longer text must remain as a
  // change.
  const send = async () => act(() => form.current.change({ text: 'Fog and rain' }))
  await act(() => form.current.save(send, async () => stored))
  expect(form.current).toMatchObject({ fields: { text: 'Fog and rain' }, changes: { text: 'Fog and rain' } })
})

test('what others have written meanwhile is shown before a save takes its place', async () => {
  selectAccountStorage('mei')
  const { result: form } = renderHook(() => useUnsavedForm('speech', { text: '' }, ['text']))
  act(() => form.current.change({ text: 'Fog' }))
  // Stands for a store that refuses a change not based on its present text, 'Snow'.
  const send = vi.fn(async (_changes: object, before: { text?: string }) => {
    if (before.text !== 'Snow') throw Object.assign(new Error('changed'), { code: 'CONFLICT' })
    return 'saved'
  })
  const save = () => act(() => form.current.save(send, async () => ({ text: 'Snow' })))
  // The refusal is not thrown: the save gives undefined, keeps 'Fog' and shows 'Snow' beside it.
  // Having shown it, the second save sends 'Snow' as `before` and goes through.
  expect(await save()).toBeUndefined()
  expect(form.current).toMatchObject({ fields: { text: 'Fog' }, unseen: { text: 'Snow' } })
  expect(await save()).toBe('saved')
})
