import { useRef } from 'react'
import type { ReferenceSourceSummary } from '../../../../shared/research/index.ts'
import { quillVane, useAction, useRead } from '../../../shell/index.ts'

const PAGE_SIZE = 100

/** The books that the author has brought, the newest first; `revisionId` is of one that is among them in any case. */
export function useReferenceSources(revisionId?: string) {
  /** As many as somebody has asked for: whenever a book changes, all of them are read again. */
  const pages = useRef(1)
  const brought = useRef<string>(undefined)
  const { value, error, refresh } = useRead(
    `reference-sources:${revisionId}`,
    async () => {
      const listed: ReferenceSourceSummary[] = []
      let cursor: string | null | undefined
      for (let page = 0; page < pages.current && cursor !== null; page++) {
        const next = await quillVane.listReferenceSources({ ...(cursor && { cursor }), limit: PAGE_SIZE })
        listed.push(...next.items)
        cursor = next.nextCursor
      }
      const first = await Promise.all(
        [brought.current, revisionId].map(async (id) =>
          id === undefined ? null : quillVane.getReferenceSource({ revisionId: id }),
        ),
      )
      const sources = new Map<string, ReferenceSourceSummary>()
      for (const source of [...first, ...listed])
        if (source && !source.deletionPending && !sources.has(source.id)) sources.set(source.id, source)
      return { sources: [...sources.values()], hasMore: cursor !== null }
    },
    { shows: ['reports'] },
  )
  const more = useAction(() => {
    pages.current++
    return refresh()
  }, 'common.actionFailed')
  return {
    sources: value?.sources,
    failed: error !== undefined,
    refresh,
    /** A book whose file was chosen just now comes first, however long it has been known. */
    showFirst: (broughtId: string) => {
      brought.current = broughtId
      return refresh()
    },
    more: value?.hasMore ? more : undefined,
  }
}
