/*
 * Checks what the author is told when saving a relation fails. The real hook and editor run
 * against a mocked bridge whose graph request is rejected, so saving stops before anything is
 * written. The editor then reads both assets to find out why, and the result of that read decides
 * the message.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, test, vi } from 'vitest'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import type { RelationSummary } from '../../../../shared/story/index.ts'
import { useRelationEditing } from './use-relation-editing.tsx'

/**
 * Hoisted because vi.mock factories run before the imports of this module and need the object by
 * then.
 */
const bridge = vi.hoisted(() => ({
  listChapters: async () => [],
  getAssetRelationshipGraph: vi.fn(),
  getAsset: vi.fn(),
  onDataChanged: () => () => {},
}))
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: bridge }))
// Replaces the sign-in check alone, since without an account the dialog would not open.
vi.mock('../../../shell/account/auth-store.ts', async (original) => ({
  ...(await original<object>()),
  requireSignedInAccount: () => true,
}))
// Two mounted Edit buttons would make getByText throw in the second case.
afterEach(cleanup)

const sisters = {
  id: 'r',
  sourceAssetId: 'wren',
  targetAssetId: 'mei',
  sourceAssetName: 'Wren',
  targetAssetName: 'Mei',
  relationType: 'sister of',
  label: 'sister of',
  description: '',
  sourceChapterId: null,
} as RelationSummary
const novel = { id: 'tides', title: 'Tides', language: 'en-US' } as ProjectRecord

function Editing() {
  const { dialog, openRelationEdit } = useRelationEditing(novel, [])
  return (
    <>
      <button type="button" onClick={() => openRelationEdit(sisters)}>
        Edit
      </button>
      {dialog}
    </>
  )
}

// A null asset counts as deleted. A read that throws is caught and proves nothing, so the general
// failure message stays.
test.each([
  ['was deleted', async () => null, /已在别处被删除/],
  [
    'can not be read either',
    async () => {
      throw new Error('Busy')
    },
    /未能保存关系/,
  ],
])('a relationship is not saved: whoever is in it %s', async (_, read, said) => {
  bridge.getAssetRelationshipGraph.mockRejectedValue(new Error('Busy'))
  bridge.getAsset.mockImplementation(read)
  render(<Editing />)
  fireEvent.click(screen.getByText('Edit'))
  // The asynchronous act lets the rejected save and the reads after it settle before the message
  // is looked for.
  await act(async () => fireEvent.click(await screen.findByRole('button', { name: '保存' })))
  await screen.findByText(said)
})
