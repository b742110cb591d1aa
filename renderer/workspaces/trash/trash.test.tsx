import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChapterRecoveryItem, VolumeRecoveryItem } from '../../../shared/novel/index.ts'
import { TrashWorkspace } from './trash-workspace.tsx'

const bridge = vi.hoisted(() => ({
  listDeletedProjects: vi.fn(async () => []),
  listProjects: vi.fn(async () => [{ id: 'tides', title: 'Tides' }]),
  listChapterRecovery: vi.fn(async (): Promise<Partial<ChapterRecoveryItem>[]> => []),
  listVolumeRecovery: vi.fn(async (): Promise<Partial<VolumeRecoveryItem>[]> => []),
  restoreChapterRecovery: vi.fn(async (_wanted: object) => ({ chapterId: 'new', warnings: [] as string[] })),
  restoreVolumeRecovery: vi.fn(async (_wanted: object) => ({ warnings: [] })),
  getHomeDashboardSnapshot: vi.fn(async () => ({})),
}))
vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: bridge }))

const expiresAt = Date.now() + 86_400_000
const chapter = { id: 'lamp', projectId: 'tides', title: 'The lamp', expiresAt, volumeRecoveryId: null }
const volume = { id: 'ebb', projectId: 'tides', title: 'Ebb', expiresAt, chapterCount: 2, canRestore: true }

beforeEach(() => vi.clearAllMocks())
afterEach(cleanup)

const press = async (name: string, place = 0) =>
  fireEvent.click((await screen.findAllByRole('button', { name }))[place]!)

test('a chapter whose facts name something that is gone can still bring its text', async () => {
  bridge.listChapterRecovery.mockResolvedValue([chapter])
  const refusal = Object.assign(new Error('Recovery reference missing'), { details: { reason: 'facts' } })
  bridge.restoreChapterRecovery.mockRejectedValueOnce(refusal)
  render(<TrashWorkspace />)
  await press('恢复')
  await press('只恢复正文')
  await waitFor(() => expect(bridge.restoreChapterRecovery).toHaveBeenCalledTimes(2))
  expect(bridge.restoreChapterRecovery.mock.calls).toEqual([
    [{ id: 'lamp', targetProjectId: 'tides', bodyOnly: false }],
    [{ id: 'lamp', targetProjectId: 'tides', bodyOnly: true }],
  ])
})

test.each([
  ['恢复整卷', 'restoreVolumeRecovery', { id: 'ebb' }],
  ['只恢复正文', 'restoreChapterRecovery', { id: 'lamp', targetProjectId: 'tides', bodyOnly: true }],
] as const)(
  'a chapter of a deleted volume asks before it comes back alone: %s',
  async (answer, member, wanted) => {
    bridge.listChapterRecovery.mockResolvedValue([{ ...chapter, volumeRecoveryId: 'ebb' }])
    bridge.listVolumeRecovery.mockResolvedValue([volume])
    render(<TrashWorkspace />)
    await screen.findByText('Ebb')
    await press('恢复')
    expect(bridge.restoreChapterRecovery).not.toHaveBeenCalled()
    await press(answer)
    await waitFor(() => expect(bridge[member].mock.calls).toEqual([[wanted]]))
  },
)
