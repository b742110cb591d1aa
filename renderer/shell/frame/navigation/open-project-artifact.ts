import { useNavigate } from '@tanstack/react-router'
import { useCallback } from 'react'
import type { WorkspaceDestination } from '../../../../shared/novel/index.ts'
import { useAppStore } from '../../stores/app-store.ts'
import { type GuideView, useGuideNavigationStore } from './guide-navigation.ts'
import { PROJECT_PATH, type ProjectTarget } from './use-project-navigation.ts'

/** Something in a novel that an answer of the assistant has made or changed. */
export interface ProjectArtifact {
  projectId: string
  kind: string
  /** Of the asset or the chapter. */
  artifactId?: string
}

/** Where each kind is shown. Any other kind opens the novel where its author left it. */
const DESTINATIONS: Partial<Record<string, WorkspaceDestination>> = {
  'project-rules': 'settings',
  'project-synopsis': 'work_home',
  'project-skills': 'settings',
  asset: 'reference_library',
  world: 'reference_library',
  chapter: 'writing',
  plotline: 'outline',
  proposals: 'outline',
}

interface OpenArtifactSteps {
  navigateToProject: (projectId: string) => Promise<void>
  requestView: (view: GuideView) => void
  enterProjectWorkspace: (projectId: string, wanted: Omit<ProjectTarget, 'projectId'>) => void
}

/** The page changes first: a novel that cannot be opened leaves no request behind for its workspace. */
export async function openProjectArtifact(
  { projectId, kind, artifactId }: ProjectArtifact,
  { navigateToProject, requestView, enterProjectWorkspace }: OpenArtifactSteps,
): Promise<void> {
  try {
    await navigateToProject(projectId)
  } catch {
    return
  }
  if (kind === 'project-rules') requestView({ projectId, settingsSection: 'rules' })
  if (kind === 'plotline' || kind === 'proposals') requestView({ projectId, outlineView: 'timeline' })
  if (kind === 'project-skills') requestView({ projectId, settingsSection: 'skills' })
  if ((kind === 'asset' || kind === 'world') && artifactId) requestView({ projectId, assetId: artifactId })
  enterProjectWorkspace(projectId, {
    destination: DESTINATIONS[kind],
    chapterId: kind === 'chapter' ? artifactId : undefined,
  })
}

export function useOpenProjectArtifact(): (artifact: ProjectArtifact) => void {
  const navigate = useNavigate()
  return useCallback(
    (artifact) =>
      void openProjectArtifact(artifact, {
        navigateToProject: (projectId) => navigate({ to: PROJECT_PATH, params: { projectId } }),
        requestView: useGuideNavigationStore.getState().requestView,
        enterProjectWorkspace: useAppStore.getState().enterProjectWorkspace,
      }),
    [navigate],
  )
}
