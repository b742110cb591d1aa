/*
 * Checks whose names the era editor treats as its own when unsaved ones are stored for the same
 * project. Both tests put drafts into the store with keepUnsaved, open the editor through its
 * heading button and look at what happens to them. The account is chosen first, and quillVane is
 * replaced so that keeping texts does nothing.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { keepUnsaved, readUnsaved, selectAccountStorage } from '../../../shell/index.ts'
import { EventEraManager } from './event-era-manager.tsx'

vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: { keepUnsavedTexts: async () => {} } }))
vi.mock('../../../shell/account/auth-store.ts', async (actual) => ({
  ...(await actual<object>()),
  requireSignedInAccount: () => true,
}))

afterEach(cleanup)

test('names that a crash has left belong to the window in which somebody goes on with them', () => {
  selectAccountStorage('mei')
  keepUnsaved('quillVane_eras:tides', { opened: [], drafts: [{ key: 'one', name: 'Before the flood' }] })
  const eras = { value: [], error: undefined, refresh: async () => {} }
  render(<EventEraManager projectId="tides" eras={eras as never} onOpenChange={() => {}} />)
  // Spied on before the editor opens, so that a lock taken on mere opening would be noticed as
  // well.
  const holds = vi.spyOn(navigator.locks, 'request')
  fireEvent.click(screen.getByRole('heading').querySelector('button')!)
  const name = screen.getByDisplayValue('Before the flood')
  expect(holds).not.toHaveBeenCalled()
  fireEvent.change(name, { target: { value: 'After the flood' } })
  expect(holds).toHaveBeenCalledOnce()
})

test('whoever only looks at the eras leaves the names that are written in another window', () => {
  selectAccountStorage('lin')
  const eras = { value: [], error: undefined, refresh: async () => {} }
  render(<EventEraManager projectId="tides" eras={eras as never} onOpenChange={() => {}} />)
  const toggle = () => fireEvent.click(screen.getByRole('heading').querySelector('button')!)
  toggle()
  const written = { opened: [], drafts: [{ key: 'one', name: 'Before the flood' }] }
  keepUnsaved('quillVane_eras:tides', written)
  // The second toggle closes the editor, and closing drops its unsaved text. The names stored
  // meanwhile by the other window must outlast that.
  toggle()
  expect(readUnsaved('quillVane_eras:tides')?.value).toEqual(written)
})
