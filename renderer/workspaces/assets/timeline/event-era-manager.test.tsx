import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { keepUnsaved, readUnsaved, selectAccountStorage } from '../../../shell/index.ts'
import { EventEraManager } from './event-era-manager.tsx'

vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: { keepUnsavedTexts: async () => {} } }))
vi.mock('../../../shell/account/auth-store.ts', async (actual) => ({
  ...(await actual<object>()),
  requireSignedInAccount: () => true,
}))

test('whoever only looks at the eras leaves the names that are written in another window', () => {
  selectAccountStorage('lin')
  const eras = { value: [], error: undefined, refresh: async () => {} }
  render(<EventEraManager projectId="tides" eras={eras as never} onOpenChange={() => {}} />)
  const toggle = () => fireEvent.click(screen.getByRole('heading').querySelector('button')!)
  toggle()
  const written = { opened: [], drafts: [{ key: 'one', name: 'Before the flood' }] }
  keepUnsaved('quillVane_eras:tides', written)
  toggle()
  expect(readUnsaved('quillVane_eras:tides')?.value).toEqual(written)
})
