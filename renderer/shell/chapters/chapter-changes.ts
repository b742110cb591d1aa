import { NOVEL_CHANGES } from '../data/novel-changes.ts'
import type { ChangeSignal } from '../data/use-read.ts'
import { useAppStore } from '../stores/app-store.ts'

/** Somebody else than the author has written in a chapter, or deleted the one that is open. */
const whenChaptersChange: ChangeSignal = (listener) =>
  useAppStore.subscribe((now, before) => {
    const hasNews = (name: 'remoteChapterClosure' | 'chapterContentWriteSignal') =>
      now[name] !== null && now[name] !== before[name]
    if (hasNews('remoteChapterClosure') || hasNews('chapterContentWriteSignal')) listener()
  })

/** For whoever lists the chapters of a novel. */
export const CHAPTER_CHANGES: readonly ChangeSignal[] = [...NOVEL_CHANGES, whenChaptersChange]
