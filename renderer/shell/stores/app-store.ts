/*
 * Keeps the open novel, its section and its chapter in one zustand store, beside single slots for
 * requests and notices. Entering a novel sets the place at once and, when a destination or chapter
 * was named, also leaves an intent in a slot. Restoring the stored place has to come after
 * entering, since it does nothing for a novel that is not the active one, and before the intent is
 * consumed, since the waiting intent is what holds it back. A slot holds one value, so a newer
 * request replaces an older one that nobody took.
 */
import { create } from 'zustand'
import type { QuillVaneApi } from '../../../bridge/api.ts'
import type { ProjectOpenState, WorkspaceDestination } from '../../../shared/novel/index.ts'

/** A request or signal carries the time at which it was made, so that the same one again is a new value. */
type Stamped<Content = unknown> = Content & { at: number }
/**
 * Takes the payload type out of the listener that a subscribe function accepts. A subscribe
 * function with a second parameter does not fit the one-element tuple and gives never.
 */
type PushPayload<Subscribe extends (listener: never) => unknown> =
  Parameters<Subscribe> extends [(payload: infer Payload) => void] ? Payload : never

type SkillTakedown = PushPayload<QuillVaneApi['onSkillTakedownApplied']>

interface ProjectEntryIntent {
  projectId: string
  destination: WorkspaceDestination
  chapterId: string | null
}

interface ChapterReportTarget {
  projectId: string
  chapterId: string
}

interface WritingCreateTarget {
  projectId: string
  kind: 'chapter' | 'volume'
}

interface AppState {
  activeProjectScope: string | null
  activeWorkspaceDestination: WorkspaceDestination
  selectedChapterId: string | null
  outlineVolumeId: string | null
  pendingProjectEntryIntent: ProjectEntryIntent | null
  /**
   * No action here sets it back to null, so whoever starts to watch later still finds the last
   * write and has to tell old from new by its time.
   */
  chapterContentWriteSignal: Stamped<{ chapterId: string }> | null
  /**
   * Emptied by its own clear action, whatever novel it names, and not handed out per novel as the
   * two requests below are.
   */
  chapterReportRequest: Stamped<ChapterReportTarget> | null
  writingCreateRequest: Stamped<WritingCreateTarget> | null
  librarySearchRequest: Stamped<{ projectId: string }> | null
  storageBlockedNotice: Stamped | null
  /** A novel was made, and its cover could not be saved. */
  isCoverMissing: boolean
  skillTakedownNotice: Stamped<SkillTakedown> | null
  remoteChapterClosure: Stamped<{ chapterId: string }> | null
}

interface AppActions {
  /** Without a destination or a chapter the novel's workspace goes where its author left it. */
  enterProjectWorkspace: (
    projectId: string,
    wanted?: { destination?: WorkspaceDestination; chapterId?: string | null },
  ) => void
  /** What the novel remembers gives way to a wish that still waits to be fulfilled. */
  restoreProjectWorkspace: (
    projectId: string,
    stored: Pick<ProjectOpenState, 'lastDestination' | 'lastOpenChapterId'>,
  ) => void
  setSelectedChapterId: (chapterId: string | null) => void

  /** These three hand out what waits for the novel, once. */
  consumeProjectEntryIntent: (projectId: string) => ProjectEntryIntent | null
  consumeWritingCreateRequest: (projectId: string) => Stamped<WritingCreateTarget> | null
  consumeLibrarySearchRequest: (projectId: string) => Stamped<{ projectId: string }> | null
  requestWritingCreate: (target: WritingCreateTarget) => void
  requestLibrarySearch: (target: { projectId: string }) => void
  requestChapterReport: (target: ChapterReportTarget) => void
  clearChapterReportRequest: () => void

  notifyChapterContentWritten: (chapterId: string) => void
  notifyRemoteChapterClosure: (chapterId: string) => void
  dismissRemoteChapterClosure: () => void
  notifyStorageBlocked: () => void
  dismissStorageBlocked: () => void
  tellCoverMissing: (isCoverMissing: boolean) => void
  /** A later notice replaces the earlier one whole. */
  notifySkillTakedown: (takedown: SkillTakedown) => void
  dismissSkillTakedown: () => void
}

/**
 * The time comes after the spread, so an "at" in the content would be overwritten. Two calls in
 * the same millisecond carry equal times but are still different objects, which is what selectors
 * compare.
 */
const stamped = <Content extends object>(content: Content): Stamped<Content> => ({
  ...content,
  at: Date.now(),
})

/** Where the author is inside a novel, and one-shot requests between places that do not know each other. */
export const useAppStore = create<AppState & AppActions>()((set, get) => {
  // Reads a slot and empties it in one synchronous step, so a second call for the same request
  // gets null. A request for another novel stays: while one waits for "a", a call for "b" returns
  // null and leaves it there.
  function consume<
    Field extends 'pendingProjectEntryIntent' | 'writingCreateRequest' | 'librarySearchRequest',
  >(field: Field, projectId: string): AppState[Field] | null {
    const waiting = get()[field]
    // An empty slot yields undefined here, which equals no project id, so it ends in null as well.
    if (waiting?.projectId !== projectId) return null
    set({ [field]: null })
    return waiting
  }

  return {
    activeProjectScope: null,
    activeWorkspaceDestination: 'work_home',
    selectedChapterId: null,
    outlineVolumeId: null,
    pendingProjectEntryIntent: null,
    chapterContentWriteSignal: null,
    chapterReportRequest: null,
    writingCreateRequest: null,
    librarySearchRequest: null,
    storageBlockedNotice: null,
    isCoverMissing: false,
    skillTakedownNotice: null,
    remoteChapterClosure: null,

    enterProjectWorkspace(projectId, { destination, chapterId } = {}) {
      const before = get()
      const isSame = before.activeProjectScope === projectId
      // A chapter of null is a wish too and clears the selection, while undefined falls back on
      // what was there.
      const isWish = destination !== undefined || chapterId !== undefined
      // Entering the same novel again keeps what was not named; another novel starts afresh, so
      // that no chapter or volume of the old one is carried over. With "a" open at chapter "c1",
      // entering "a" with only a destination keeps "c1", and entering "b" with nothing gives
      // "work_home" and no chapter. Without a wish an older intent goes on waiting.
      set({
        activeProjectScope: projectId,
        activeWorkspaceDestination: destination ?? (isSame ? before.activeWorkspaceDestination : 'work_home'),
        selectedChapterId: chapterId !== undefined ? chapterId : isSame ? before.selectedChapterId : null,
        outlineVolumeId: isSame ? before.outlineVolumeId : null,
        pendingProjectEntryIntent: isWish
          ? { projectId, destination: destination ?? 'work_home', chapterId: chapterId ?? null }
          : before.pendingProjectEntryIntent,
      })
    },
    restoreProjectWorkspace(projectId, { lastDestination, lastOpenChapterId }) {
      const { activeProjectScope, pendingProjectEntryIntent, selectedChapterId } = get()
      // A stored place that comes in after the author has gone to another novel is dropped, or its
      // chapter would be selected in the wrong one.
      if (activeProjectScope !== projectId || pendingProjectEntryIntent?.projectId === projectId) return
      // A novel that remembers no chapter keeps the one selected now; the destination is replaced
      // in any case.
      set({
        activeWorkspaceDestination: lastDestination,
        selectedChapterId: lastOpenChapterId ?? selectedChapterId,
      })
    },
    setSelectedChapterId: (selectedChapterId) => set({ selectedChapterId }),

    consumeProjectEntryIntent: (projectId) => consume('pendingProjectEntryIntent', projectId),
    consumeWritingCreateRequest: (projectId) => consume('writingCreateRequest', projectId),
    consumeLibrarySearchRequest: (projectId) => consume('librarySearchRequest', projectId),
    requestWritingCreate: (target) => set({ writingCreateRequest: stamped(target) }),
    requestLibrarySearch: (target) => set({ librarySearchRequest: stamped(target) }),
    requestChapterReport: (target) => set({ chapterReportRequest: stamped(target) }),
    clearChapterReportRequest: () => set({ chapterReportRequest: null }),

    notifyChapterContentWritten: (chapterId) => set({ chapterContentWriteSignal: stamped({ chapterId }) }),
    notifyRemoteChapterClosure: (chapterId) => set({ remoteChapterClosure: stamped({ chapterId }) }),
    dismissRemoteChapterClosure: () => set({ remoteChapterClosure: null }),
    notifyStorageBlocked: () => set({ storageBlockedNotice: stamped({}) }),
    dismissStorageBlocked: () => set({ storageBlockedNotice: null }),
    tellCoverMissing: (isCoverMissing) => set({ isCoverMissing }),
    notifySkillTakedown: (takedown) => set({ skillTakedownNotice: stamped(takedown) }),
    dismissSkillTakedown: () => set({ skillTakedownNotice: null }),
  }
})
