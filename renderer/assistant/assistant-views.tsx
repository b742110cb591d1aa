import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isTerminalRunStatus } from '../../shared/assistant/records.ts'
import { lateView, loadAssistantTexts, quillVane, useCommandHandler } from '../shell/index.ts'
import { loadArtifactKinds, registerArtifactKinds } from './artifact-kinds.ts'
import { useAiAssistantStore } from './assistant-store.ts'
import { ASSISTANT_PAGE, useShownPage } from './use-shown-page.ts'

registerArtifactKinds(async () => (await import('./dock/kinds.ts')).artifactKinds)

async function loadPane() {
  const [pane] = await Promise.all([import('./pane/index.ts'), loadAssistantTexts(), loadArtifactKinds()])
  return pane
}
/** One view for both places, so that the other is there at once when its author goes from one to the other. */
const AssistantPane = lateView(async () => (await loadPane()).AssistantPane)

/** Brings a book that the assistant is to read. */
export const ImportBookDialog = lateView(async () => {
  const [{ ImportBookDialog: View }] = await Promise.all([
    import('./composer/books/import-book-dialog.tsx'),
    loadAssistantTexts(),
  ])
  return View
})

const SidebarSessions = lateView(async () => {
  const [{ SidebarSessions: View }] = await Promise.all([import('./sessions/index.ts'), loadAssistantTexts()])
  return View
})

/** The page at "/ai-assistant". */
export function AssistantPage() {
  return <AssistantPane isPage />
}

/** The pane beside the page, while the author has it open. On the assistant's own page there is no second one. */
export function useAssistantRail(): ReactNode {
  useState(() => useAiAssistantStore.getState().restoreAssistant())
  const { isOpen, openAssistant, closeAssistant, requestComposerFocus } = useAiAssistantStore()
  const isOnPage = useShownPage().pathname === ASSISTANT_PAGE
  useCommandHandler('global.openAiAssistant', () => {
    if (isOnPage) requestComposerFocus()
    else if (isOpen) closeAssistant()
    else openAssistant()
  })
  useEffect(followLiveRuns, [])
  useWritingOn(isOpen)
  return isOpen && !isOnPage ? <AssistantPane isPage={false} /> : null
}

/** What had the keyboard goes with the pane. Beside a chapter the next words are meant for that. */
function useWritingOn(isOpen: boolean): void {
  const wasOpen = useRef(isOpen)
  useLayoutEffect(() => {
    const isClosed = wasOpen.current && !isOpen
    wasOpen.current = isOpen
    if (!isClosed || document.activeElement !== document.body) return
    document.querySelector<HTMLElement>('[data-chapter-prose]')?.focus()
  }, [isOpen])
}

/** The conversations, as rows of the sidebar beside the assistant's page. */
export function useAssistantSidebar(): ReactNode {
  return useShownPage().pathname === ASSISTANT_PAGE && <SidebarSessions />
}

/** An answer that was on its way before this page was loaded goes on in it, also with the pane closed. */
function followLiveRuns(): () => void {
  const look = async () => {
    const summaries = await quillVane.listAiAssistantRunSummaries()
    if (summaries.every(({ status }) => isTerminalRunStatus(status))) return
    stop()
    await import('./runs/index.ts')
  }
  const stop = quillVane.onAiAssistantRunSummariesChanged(() => void look().catch(() => {}))
  void look().catch(() => {})
  return stop
}
