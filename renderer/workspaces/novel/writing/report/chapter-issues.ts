import { type RefObject, useState, useSyncExternalStore } from 'react'
import type { ConsistencyFinding, FindingStatus } from '../../../../../shared/review/index.ts'
import { type ChapterEditorHandle, createValueStore, type ValueStore } from '../../../../editor/index.ts'
import { quillVane, type Read, useAction, useRead } from '../../../../shell/index.ts'

/** What has become of the issues of an open chapter, until its author leaves it. */
export interface ChapterIssues {
  editorRef: RefObject<ChapterEditorHandle | null>
  /** Those that the author has decided on, the latest last. Until they leave, each can be taken back. */
  decided: ValueStore<readonly ConsistencyFinding[]>
  /** The ids of those whose words the author has rewritten. */
  gone: ValueStore<ReadonlySet<string>>
}

const begin = (chapterId: string, editorRef: ChapterIssues['editorRef']) => ({
  chapterId,
  issues: {
    editorRef,
    decided: createValueStore<readonly ConsistencyFinding[]>([]),
    gone: createValueStore<ReadonlySet<string>>(new Set()),
  },
})

/** Starts anew with another chapter. */
export function useChapterIssues(chapterId: string, editorRef: ChapterIssues['editorRef']): ChapterIssues {
  const [current, setCurrent] = useState(() => begin(chapterId, editorRef))
  if (current.chapterId !== chapterId) setCurrent(begin(chapterId, editorRef))
  return current.issues
}

/** The open issues of a chapter, heaviest first. */
export const useOpenFindings = (projectId: string, chapterId: string): Read<ConsistencyFinding[]> =>
  useRead(`consistency issues:${chapterId}`, () => quillVane.listConsistencyFindings({ chapterId }), {
    shows: ['findings'],
    projectId,
  })

export const useStored = <Value>({ subscribe, getSnapshot }: ValueStore<Value>): Value =>
  useSyncExternalStore(subscribe, getSnapshot)

/** What the author says of an issue holds for later reviews as well. */
export function useDecision({ decided }: ChapterIssues) {
  return useAction(async ({ id: findingId }: ConsistencyFinding, status: FindingStatus) => {
    const finding = await quillVane.updateConsistencyFindingStatus({ findingId, status })
    const others = decided.getSnapshot().filter(({ id }) => id !== findingId)
    decided.set(status === 'open' ? others : [...others, finding])
  }, 'textLint.card.failed')
}
