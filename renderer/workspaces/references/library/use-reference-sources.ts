import { useState } from 'react'
import type { ReferenceSourceSummary } from '../../../../shared/research/index.ts'
import { quillVane, useAction, useRead } from '../../../shell/index.ts'

const PAGE_SIZE = 100

/** The books that the author has brought, the newest first; `revisionId` is of one that is among them in any case. */
export function useReferenceSources(revisionId?: string) {
  const { value, error, refresh } = useRead(
    'reference-sources',
    () => quillVane.listReferenceSources({ limit: PAGE_SIZE }),
    { shows: ['reports'] },
  )
  const { value: given } = useRead(
    `reference-source:${revisionId}`,
    async () => (revisionId ? quillVane.getReferenceSource({ revisionId }) : null),
    { shows: ['reports'], isEnabled: revisionId !== undefined },
  )
  /** Those behind the first page, as far as somebody has asked. */
  const [further, setFurther] = useState<{ items: ReferenceSourceSummary[]; nextCursor: string | null }>()
  const cursor = further ? further.nextCursor : (value?.nextCursor ?? null)
  const more = useAction(async () => {
    if (!cursor) return
    const next = await quillVane.listReferenceSources({ cursor, limit: PAGE_SIZE })
    setFurther((before) => ({ ...next, items: [...(before?.items ?? []), ...next.items] }))
  }, 'common.actionFailed')

  const sources = new Map<string, ReferenceSourceSummary>()
  for (const source of [...(given ? [given] : []), ...(value?.items ?? []), ...(further?.items ?? [])])
    if (!source.deletionPending && !sources.has(source.id)) sources.set(source.id, source)
  return {
    sources: value && [...sources.values()],
    failed: error !== undefined,
    refresh,
    more: cursor ? more : undefined,
  }
}
