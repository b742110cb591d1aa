import { useState } from 'react'
import type { ChapterRecoveryItem, RecoveryRefusalReason } from '../../../shared/novel/index.ts'
import type { DataKind } from '../../../shared/requests/index.ts'
import { quillVane, type Read, useRead } from '../../shell/index.ts'

export const PAGE_LENGTH = 20
/** More volumes than anyone deletes in a month. */
const MAX_VOLUMES = 100
const NOVELS = { shows: ['novels'] } as const
/** Their novels are told of as well: a copy goes with its novel. */
const COPIES = { shows: ['novels', 'outline'] } as const

/** One page of a list, which is known by its name among the page's reads. */
export function usePages<Row>(
  name: string,
  ask: (part: { offset: number; limit: number }) => Promise<Row[]>,
  shown: { shows: readonly DataKind[] },
) {
  const [page, setPage] = useState(0)
  const read = useRead(
    `trash:${name}:${page}`,
    async () => {
      // One more than a page, to learn whether there is another.
      const found = await ask({ offset: page * PAGE_LENGTH, limit: PAGE_LENGTH + 1 })
      // The last row of the last page is gone. An earlier answer doesn't count: there may be others by now.
      if (page > 0 && found.length === 0) setPage((now) => (now === page ? page - 1 : now))
      return found
    },
    shown,
  )
  const found = read.value ?? []
  return {
    ...read,
    rows: found.slice(0, PAGE_LENGTH),
    pages: { page, setPage, hasNextPage: found.length > PAGE_LENGTH },
  }
}

export type Pages = ReturnType<typeof usePages>['pages']

/**
 * Everything that can still come back, and the novels that it may come back to. `others` are the page's other lists: it is
 * loaded, has failed and is read again as a whole.
 */
export function useTrash(others: readonly Pick<Read<unknown>, 'value' | 'error' | 'refresh'>[]) {
  const novels = useRead('trash:novels', () => quillVane.listDeletedProjects(), NOVELS)
  const chapters = usePages('chapters', (part) => quillVane.listChapterRecovery(part), COPIES)
  const volumes = useRead('trash:volumes', () => quillVane.listVolumeRecovery({ limit: MAX_VOLUMES }), COPIES)
  const shelf = useRead('trash:shelf', () => quillVane.listProjects(), NOVELS)
  const reads = [novels, chapters, volumes, shelf, ...others]
  return {
    novels: novels.value ?? [],
    chapters: chapters.rows,
    chapterPages: chapters.pages,
    volumes: volumes.value ?? [],
    shelf: shelf.value ?? [],
    isLoaded: reads.every(({ value }) => value !== undefined),
    hasFailed: reads.some(({ error }) => error !== undefined),
    refresh: async () => {
      await Promise.all(reads.map(({ refresh }) => refresh()))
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
