import { useState } from 'react'
import type { ChapterRecoveryItem, RecoveryRefusalReason } from '../../../shared/novel/index.ts'
import { loadHomeSnapshot, NOVEL_CHANGES, quillVane, useRead } from '../../shell/index.ts'

export const PAGE_LENGTH = 20
/** More volumes than anyone deletes in a month. */
const MAX_VOLUMES = 100
/** What another window has deleted for good can't come back, whatever this one still shows. */
const KEPT_FRESH = { refetchOn: NOVEL_CHANGES }

/** Everything that can still come back, and the novels that it may come back to. */
export function useTrash() {
  const [page, setPage] = useState(0)
  const novels = useRead('trash:novels', () => quillVane.listDeletedProjects(), KEPT_FRESH)
  const chapters = useRead(
    `trash:chapters:${page}`,
    async () => {
      // One more than a page, to learn whether there is another.
      const copies = await quillVane.listChapterRecovery({
        offset: page * PAGE_LENGTH,
        limit: PAGE_LENGTH + 1,
      })
      // The last copy of the last page has come back. An earlier answer doesn't count: there may be others by now.
      if (page > 0 && copies.length === 0) setPage((shown) => (shown === page ? page - 1 : shown))
      return copies
    },
    KEPT_FRESH,
  )
  const volumes = useRead(
    'trash:volumes',
    () => quillVane.listVolumeRecovery({ limit: MAX_VOLUMES }),
    KEPT_FRESH,
  )
  const shelf = useRead('trash:shelf', () => quillVane.listProjects(), KEPT_FRESH)
  const reads = [novels, chapters, volumes, shelf]
  return {
    page,
    setPage,
    hasNextPage: (chapters.value?.length ?? 0) > PAGE_LENGTH,
    novels: novels.value ?? [],
    chapters: chapters.value?.slice(0, PAGE_LENGTH) ?? [],
    volumes: volumes.value ?? [],
    shelf: shelf.value ?? [],
    isLoaded: reads.every(({ value }) => value !== undefined),
    hasFailed: reads.some(({ error }) => error !== undefined),
    refresh: async () => {
      await Promise.all([...reads.map(({ refresh }) => refresh()), loadHomeSnapshot()])
    },
  }
}

export type Trash = ReturnType<typeof useTrash>

/** The novel that a chapter or volume was in, wherever that is now. */
export const novelOf = ({ shelf, novels }: Trash, projectId: string) =>
  shelf.find(({ id }) => id === projectId) ?? novels.find(({ id }) => id === projectId)

/** The volume that went with the chapter, as long as it can come back as a whole. */
export const volumeOf = ({ volumes }: Trash, { volumeRecoveryId }: ChapterRecoveryItem) =>
  volumes.find(({ id, canRestore }) => canRestore && id === volumeRecoveryId)

/** Why the main process did not bring something back, where it says so. */
export function refusalReason(error: unknown): RecoveryRefusalReason | undefined {
  const details = error instanceof Error && 'details' in error ? error.details : undefined
  return (details as { reason?: RecoveryRefusalReason } | undefined)?.reason
}
