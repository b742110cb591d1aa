/*
 * Checks that the limit on state rows applies to one request and not to one asset. It first adds a
 * row through the rendered fields beyond that limit, then saves the rows against a fake bridge
 * that records every batch it receives.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { type AuthorStateEdit, MAX_AUTHOR_STATE_ROWS } from '../../../../shared/story/index.ts'
import { createAssetForm, newStateRow, type StateRow } from './asset-form.ts'
import { AssetStateFields } from './fields/state-fields.tsx'
import { updateAssetFromForm } from './save-asset.ts'

/**
 * Mock factories are hoisted above the imports, so what they use has to be created by vi.hoisted.
 */
const { saved, bridge } = vi.hoisted(() => {
  const edits: AuthorStateEdit[][] = []
  return {
    saved: edits,
    bridge: {
      applyAssetStateEdits: async ({ entries }: { entries: AuthorStateEdit[] }) => void edits.push(entries),
      listCharacterKnowledge: async () => [],
    },
  }
})
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: bridge }))

test('a hero of whom much is told takes one more state, and all that were changed are saved', async () => {
  // Five over the limit makes two batches, a full one and one of five.
  const stateRows = Array.from({ length: MAX_AUTHOR_STATE_ROWS + 5 }, (_, index) => ({
    ...newStateRow(),
    facet: `State ${index}`,
    value: 'new',
  }))
  const onChange = vi.fn<(rows: StateRow[]) => void>()
  render(
    <AssetStateFields
      rows={stateRows}
      frontier={1}
      language="en-US"
      isDisabled={false}
      onChange={onChange}
    />,
  )
  fireEvent.click(screen.getAllByRole('button').at(-1)!)
  expect(onChange.mock.calls[0]![0]).toHaveLength(stateRows.length + 1)

  const opened = createAssetForm('character', 'tides')
  // The forms differ only in state rows, so no other write of the bridge is needed.
  await updateAssetFromForm('ada', opened, { ...opened, stateRows })
  expect(saved.flat().map(({ facet }) => facet)).toEqual(stateRows.map(({ facet }) => facet))
  expect(Math.max(...saved.map(({ length }) => length))).toBe(MAX_AUTHOR_STATE_ROWS)
})
