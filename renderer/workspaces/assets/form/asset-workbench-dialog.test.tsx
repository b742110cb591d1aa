/*
 * Runs the editing hook with its real dialog against a small library in memory, in which storing a
 * picture fails every time. The author saves three names in a row, once for a new asset and once
 * for an existing one. Each name must reach the library and the failure must be shown, while the
 * dialog stays open for the next round.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { type AssetDetail, createEmptyTypedDetail } from '../../../../shared/story/index.ts'
import { useAssetEditing } from './use-asset-editing.tsx'

/**
 * Vitest lifts `vi.mock` above the imports, so what its factories use has to be made in
 * `vi.hoisted`. The test reads the same map that the bridge writes.
 */
const { bridge, library } = vi.hoisted(() => {
  const assets = new Map<string, object>()
  return {
    library: assets,
    bridge: {
      createAsset: async (asset: object) => {
        const made = { supplementarySettings: '', ...asset, id: 'made' }
        assets.set('made', made)
        return made
      },
      // Merges like a patch: a name that the form leaves out as unchanged keeps its former value,
      // and the test would see it.
      updateAsset: async ({ id, ...changes }: { id: string }) =>
        void assets.set(id, { ...assets.get(id), ...changes }),
      getAsset: async ({ id }: { id: string }) => assets.get(id) ?? null,
      commitAssetCover: async () => {
        throw new Error('The disk is full')
      },
      getAssetRelationshipGraph: async () => ({ edges: [] }),
      listPlotlinesForAsset: async () => [],
      listPlotlines: async () => [],
      listChapters: async () => [],
      keepUnsavedTexts: async () => {},
      onDataChanged: () => () => {},
    },
  }
})
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: bridge }))
vi.mock('../../../shell/account/auth-store.ts', async (original) => ({
  ...(await original<object>()),
  requireSignedInAccount: () => true,
}))
// A picture is staged from the start and stays so, which makes each save run into the failing
// `commitAssetCover`.
vi.mock('../../new-novel/index.ts', () => ({
  useStagedImage: () => ({ staged: { token: 'lamp.png' } }),
  ImagePickerPreview: () => null,
}))
afterEach(cleanup)

const novel = { id: 'tides', title: 'Tides', language: 'en-US' } as ProjectRecord
const curfew = {
  id: 'curfew',
  projectId: 'tides',
  type: 'rule',
  name: 'Curfew',
  aliases: [],
  coreSetting: '',
  supplementarySettings: '',
  tags: [],
  importance: 3,
  typedDetail: createEmptyTypedDetail('rule'),
} as unknown as AssetDetail

function Editing({ id }: { id: string | undefined }) {
  const editing = useAssetEditing({ project: novel, novels: undefined, assets: [], onSaved: () => {} })
  return (
    <>
      <button type="button" onClick={() => (id ? editing.edit(id) : editing.create('rule'))}>
        Open
      </button>
      {editing.dialog}
    </>
  )
}

test.each([
  ['made', undefined],
  ['curfew', 'curfew'],
])('while its picture can not be saved, the author may change a name back: %s', async (storedAs, id) => {
  library.set('curfew', curfew)
  render(<Editing id={id} />)
  fireEvent.click(screen.getByText('Open'))
  // The way back is the point. If the form still compared with the `Curfew` it opened with, the
  // second round would find no change and `Night bell` would stay stored.
  for (const name of ['Night bell', 'Curfew', 'Night bell']) {
    const field = await screen.findByRole('textbox', { name: /^名称/ })
    // The fields are disabled while a save runs, so the next name waits until the last round is
    // over.
    await expect.poll(() => field.matches(':disabled')).toBe(false)
    fireEvent.change(field, { target: { value: name } })
    fireEvent.submit(document.querySelector('form')!)
    await expect.poll(() => library.get(storedAs)).toMatchObject({ name })
    await screen.findByText(/无法保存封面/)
  }
})
