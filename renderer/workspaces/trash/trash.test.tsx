/*
 * Renders the whole TrashWorkspace over a mocked quillVane and checks what stands on the page and
 * which calls reach the bridge. A test sets what the lists hold, clicks buttons by their visible
 * labels and waits for the outcome, since reads and actions are asynchronous. Changes made
 * elsewhere are played with news.tell, which makes the mounted page read again.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChapterRecoveryItem, VolumeRecoveryItem } from '../../../shared/novel/index.ts'
import type { NamedRow, SyncRecoveryEntry } from '../../../shared/sync/conflicts.ts'
import type { CloudCleanup } from '../../../shared/sync/health.ts'
import { TrashWorkspace } from './trash-workspace.tsx'

/**
 * vi.mock is lifted above the imports, so its factory can use only what vi.hoisted has made before
 * them. That is why the scripted news is imported dynamically.
 */
const news = await vi.hoisted(async () => (await import('../../shell/data/scripted-news.ts')).scriptedNews())
/**
 * By default the trash is empty and one novel is on the shelf. The return types are written out
 * because an empty array alone would be inferred as never[], and no test could give rows.
 */
const bridge = vi.hoisted(() => ({
  listDeletedProjects: vi.fn(async () => []),
  listProjects: vi.fn(async () => [{ id: 'tides', title: 'Tides' }]),
  listChapterRecovery: vi.fn(async (): Promise<Partial<ChapterRecoveryItem>[]> => []),
  listSyncConflicts: vi.fn(async (_page: { offset: number }) => ({ items: [] as NamedRow[], total: 0 })),
  listSyncRecovery: vi.fn(async (): Promise<SyncRecoveryEntry[]> => []),
  listCloudCleanup: vi.fn(async (): Promise<CloudCleanup[]> => []),
  retryCloudCleanup: vi.fn(async (_wanted: object) => ({ queued: false, failure: 'network' })),
  listVolumeRecovery: vi.fn(async (): Promise<Partial<VolumeRecoveryItem>[]> => []),
  restoreChapterRecovery: vi.fn(async (_wanted: object) => ({ chapterId: 'new', warnings: [] as string[] })),
  restoreVolumeRecovery: vi.fn(async (_wanted: object) => ({ warnings: [] })),
}))
vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: { ...bridge, onDataChanged: news.onDataChanged } }))

const expiresAt = Date.now() + 86_400_000
/**
 * Its novel is the one that listProjects returns, so a restore from the row needs no choice of
 * target, and without a volume it starts with bodyOnly false.
 */
const chapter = { id: 'lamp', projectId: 'tides', title: 'The lamp', expiresAt, volumeRecoveryId: null }
const volume = { id: 'ebb', projectId: 'tides', title: 'Ebb', expiresAt, chapterCount: 2, canRestore: true }

// Clears the recorded calls but not the implementations: what mockResolvedValue sets in one test
// still holds in the next. Hence some tests set a list back to [] before they render.
beforeEach(() => vi.clearAllMocks())
afterEach(cleanup)

/**
 * Waits for at least one button of that name; place picks among several, the first by default.
 */
const press = async (name: string, place = 0) =>
  fireEvent.click((await screen.findAllByRole('button', { name }))[place]!)

test('a chapter whose facts name something that is gone can still bring its text', async () => {
  bridge.listChapterRecovery.mockResolvedValue([chapter])
  // The reason 'facts' is what makes useRecovery offer the text alone; another error would be
  // shown as a plain failure.
  const refusal = Object.assign(new Error('Recovery reference missing'), { details: { reason: 'facts' } })
  // Only the first attempt is refused. The second gets the default reply and succeeds.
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
    // The question depends on the volume being loaded. Pressed too early, the button would restore
    // the text at once, without asking.
    await screen.findByText('Ebb')
    await press('恢复')
    expect(bridge.restoreChapterRecovery).not.toHaveBeenCalled()
    await press(answer)
    await waitFor(() => expect(bridge[member].mock.calls).toEqual([[wanted]]))
  },
)

test('what another window has taken out of the trash is gone from this one', async () => {
  bridge.listChapterRecovery.mockResolvedValue([chapter])
  render(<TrashWorkspace />)
  await screen.findByText('The lamp')
  // Set before the news is told, so the read that follows finds the empty list.
  bridge.listChapterRecovery.mockResolvedValue([])
  act(() => news.tell('tides', 'outline'))
  await waitFor(() => expect(screen.queryByText('The lamp')).toBeNull())
})

test.each(['listSyncConflicts', 'listSyncRecovery', 'listCloudCleanup'] as const)(
  'a trash of which a part cannot be read is not called empty: %s',
  async (member) => {
    bridge.listChapterRecovery.mockResolvedValue([])
    bridge.listVolumeRecovery.mockResolvedValue([])
    // Fails a single read, so the retry gets the usual empty reply and the page can reach its
    // empty notice.
    bridge[member].mockRejectedValueOnce(new Error('busy'))
    render(<TrashWorkspace />)
    const retry = await screen.findByRole('button', { name: '重试' })
    // All lists are without rows at this point; it is the failed read that holds the notice back.
    expect(screen.queryByText('回收站是空的。')).toBeNull()
    fireEvent.click(retry)
    await screen.findByText('回收站是空的。')
    expect(screen.queryByRole('alert')).toBeNull()
  },
)

test('who wants something deleted in a cloud that is out of reach hears of that', async () => {
  const waiting = { id: 'lamp', title: 'The lamp', isUnderway: false, failure: null, createdAt: 0 }
  bridge.listCloudCleanup.mockResolvedValueOnce([waiting])
  render(<TrashWorkspace />)
  // The default reply is not queued and has the failure 'network', which leads to the message
  // awaited next.
  await press('重试')
  await screen.findByText('连不上云端，会自己再试。')
  expect(bridge.retryCloudCleanup.mock.calls).toEqual([[{ id: 'lamp' }]])
})

test('whoever brings back the last chapter of a page sees the page before it', async () => {
  // A page holds 20 rows, so Chapter 20 stands alone on the second. The mock returns up to 21 rows
  // and no total: the one row too many is the sign of a next page.
  const copies = Array.from({ length: 21 }, (_, at) => ({ ...chapter, id: `${at}`, title: `Chapter ${at}` }))
  bridge.listChapterRecovery.mockImplementation(async (...given: unknown[]) => {
    const { offset } = given[0] as { offset: number }
    return copies.slice(offset, offset + 21)
  })
  // Drops Chapter 20 during the restore, so the reread finds nothing at offset 20 and the page has
  // to step back.
  bridge.restoreChapterRecovery.mockImplementationOnce(async () => {
    copies.pop()
    return { chapterId: 'new', warnings: [] }
  })
  render(<TrashWorkspace />)
  await press('下一页')
  await screen.findByText('Chapter 20')
  await press('恢复')
  await screen.findByText('Chapter 0')
  expect(screen.queryByText('Chapter 20')).toBeNull()

  // Another one is deleted, and the page that was empty holds it.
  copies.push({ ...chapter, id: 'another', title: 'Another chapter' })
  act(() => news.tell('tides', 'outline'))
  const next = await screen.findByRole<HTMLButtonElement>('button', { name: '下一页' })
  // A click on a disabled button does nothing, so this waits until the reread has found 21 copies
  // again.
  await waitFor(() => expect(next.disabled).toBe(false))
  fireEvent.click(next)
  await screen.findByText('Another chapter')
})

test('the oldest of many conflicts can be reached, and the page before it when that is decided', async () => {
  bridge.listChapterRecovery.mockResolvedValue([])
  const open = Array.from({ length: 21 }, (_, at) => ({
    id: `${at}`,
    title: `Lamp ${at}`,
    novelTitle: null,
    part: null,
    createdAt: 0,
  }))
  // Conflicts come with a total, so no extra row is needed: 20 items at offset 0 and one at offset
  // 20.
  bridge.listSyncConflicts.mockImplementation(async ({ offset }) => ({
    items: open.slice(offset, offset + 20),
    total: open.length,
  }))
  render(<TrashWorkspace />)
  await screen.findByText('Lamp 0')
  await press('下一页')
  await screen.findByText('Lamp 20')
  open.pop()
  // The reread at offset 20 finds no items while page is 1, so useConflicts goes back to page 0.
  act(() => news.tell(null, 'conflicts'))
  await screen.findByText('Lamp 0')

  // Its chapter is deleted on another computer: there is nothing to decide, and both texts are kept.
  const [first] = open.splice(0, 1)
  bridge.listSyncRecovery.mockResolvedValue([{ ...first!, reason: 'recover-edited' }])
  // Both lists have to follow this news: the conflict must go and the replaced text must come.
  act(() => news.tell('tides', 'outline'))
  const replaced = await screen.findByRole('region', { name: '被同步替换的文字' })
  // getByText throws while the name stands in two places, so this also proves that the row has
  // left the conflicts.
  await waitFor(() => expect(replaced.contains(screen.getByText('Lamp 0'))).toBe(true))
})
