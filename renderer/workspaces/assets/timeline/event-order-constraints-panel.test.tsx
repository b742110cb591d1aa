/*
 * Follows an event that is deleted while it is part of an order and is also chosen in a
 * half-filled form. The test changes the stored constraints, the events passed in and the news in
 * turn, then expects the order to vanish and the form to refuse the missing event.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { AssetSummary, OrderConstraint } from '../../../../shared/story/index.ts'
import { keepUnsaved, loadLanguage, selectAccountStorage } from '../../../shell/index.ts'
import { EventOrderConstraintsPanel } from './event-order-constraints-panel.tsx'

/**
 * Hoisted because the mock factories are moved above the imports and could not reach an ordinary
 * constant.
 */
const news = await vi.hoisted(async () =>
  (await import('../../../shell/data/scripted-news.ts')).scriptedNews(),
)
const stored = vi.hoisted(() => ({ constraints: [] as Partial<OrderConstraint>[] }))
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: {
    onDataChanged: news.onDataChanged,
    keepUnsavedTexts: async () => {},
    listOrderConstraints: async () => stored.constraints,
  },
}))
vi.mock('../../../shell/account/auth-store.ts', async (actual) => ({
  ...(await actual<object>()),
  requireSignedInAccount: () => true,
}))

test('an event that is deleted leaves the order of events, and can have none any more', async () => {
  await loadLanguage('en-US')
  selectAccountStorage('lin')
  const [fire, flood] = ['Fire', 'Flood'].map((name) => ({ id: name, name }) as AssetSummary)
  stored.constraints = [
    { id: 'one', beforeEventAssetId: 'Fire', afterEventAssetId: 'Flood', note: 'As told' },
  ]
  // Drops undefined entries, which the types allow because the events come from destructuring an
  // array.
  const panel = (...events: (AssetSummary | undefined)[]) => (
    <EventOrderConstraintsPanel projectId="tides" eventAssets={events.flatMap((event) => event ?? [])} />
  )
  const { rerender } = render(panel(fire, flood))
  await screen.findByText('As told')
  const chosen = { before: 'Fire', after: 'Flood' }
  // Stored before the form opens, so that it starts with both events chosen.
  keepUnsaved('quillVane_eventOrder:tides', { changes: chosen, before: { before: '', after: '' } })
  fireEvent.click(screen.getByRole('button', { name: 'Add' }))
  stored.constraints = []
  rerender(panel(flood))
  news.tell('tides', 'assets')
  await expect.poll(() => screen.queryByText('As told')).toBeNull()
  // The form has taken the place of the first Add button, so this click submits. Fire is no longer
  // among the events, and the focus goes to its field.
  fireEvent.click(screen.getByRole('button', { name: 'Add' }))
  expect(document.activeElement).toBe(screen.getByRole('combobox', { name: 'First' }))
})
