import { useEffect, useMemo } from 'react'
import { create } from 'zustand'
import type { WorkspaceDestination } from '../../../../shared/novel/index.ts'
import { type ProjectTarget, useProjectNavigation } from './use-project-navigation.ts'

/** A part of a novel's workspace that was asked for from outside, until the workspace has shown it. */
export interface GuideView {
  projectId: string
  settingsSection?: string
  outlineView?: string
  assetId?: string
}

interface GuideNavigation {
  pendingView: GuideView | null
  requestView: (view: GuideView) => void
  clearView: () => void
}

export const useGuideNavigationStore = create<GuideNavigation>()((set) => ({
  pendingView: null,
  requestView: (pendingView) => set({ pendingView }),
  clearView: () => set({ pendingView: null }),
}))

/** What this novel is asked to show, for one drawing. The caller keeps it; the request is then done with. */
export function useGuideViewIntent(
  projectId: string,
  field: Exclude<keyof GuideView, 'projectId'>,
): string | undefined {
  const { pendingView, clearView } = useGuideNavigationStore()
  const value = pendingView?.projectId === projectId ? pendingView[field] : undefined
  useEffect(() => {
    if (value !== undefined) clearView()
  }, [value, clearView])
  return value
}

/** Where a step of the guide leads; kinds without a view of their own lead to a destination alone. */
export type GuideIntent =
  | { kind: 'settings'; section: string }
  | { kind: 'outline'; view: string }
  | { kind: Exclude<WorkspaceDestination, 'settings' | 'outline'> }

export function openGuideIntent(
  intent: GuideIntent,
  projectId: string,
  {
    requestView,
    openProject,
  }: { requestView: (view: GuideView) => void; openProject: (target: ProjectTarget) => void },
): void {
  if (intent.kind === 'settings') requestView({ projectId, settingsSection: intent.section })
  if (intent.kind === 'outline') requestView({ projectId, outlineView: intent.view })
  openProject({ projectId, destination: intent.kind })
}

export function useGuideNavigation() {
  const { openProject, goHome } = useProjectNavigation()
  const requestView = useGuideNavigationStore((guide) => guide.requestView)
  return useMemo(
    () => ({
      openIntent: (intent: GuideIntent, projectId: string) =>
        openGuideIntent(intent, projectId, { requestView, openProject }),
      startWriting: (projectId: string) => openProject({ projectId, destination: 'writing' }),
      chooseProject: goHome,
    }),
    [openProject, goHome, requestView],
  )
}
