/*
 * Checks how links into a novel turn into a view request and a workspace destination, and how a
 * pending request is used up. The artifact cases run with fake steps that write into one list,
 * while the guide case uses the real store, which outlives a single hook.
 */
import { renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { openGuideIntent, useGuideNavigationStore, useGuideViewIntent } from './guide-navigation.ts'
import { openProjectArtifact, type ProjectArtifact } from './open-project-artifact.ts'

const projectId = 'novel'

/**
 * Both callbacks push to the same array, so the result also proves that the view is requested
 * before the workspace is entered.
 */
async function open(artifact: Omit<ProjectArtifact, 'projectId'>, navigateToProject = async () => {}) {
  const steps: unknown[] = []
  await openProjectArtifact(
    { projectId, ...artifact },
    {
      navigateToProject,
      requestView: (view) => steps.push(view),
      enterProjectWorkspace: (_projectId, wanted) => steps.push(wanted),
    },
  )
  return steps
}

// `toEqual` ignores undefined properties, so `{}` for a report means that neither a destination
// nor a chapter was passed on, although it had an id. An asset without an id asks for no view.
test.each<[Omit<ProjectArtifact, 'projectId'>, unknown[]]>([
  [{ kind: 'project-rules' }, [{ projectId, settingsSection: 'rules' }, { destination: 'settings' }]],
  [{ kind: 'asset', artifactId: 'a1' }, [{ projectId, assetId: 'a1' }, { destination: 'reference_library' }]],
  [{ kind: 'plotline' }, [{ projectId, outlineView: 'timeline' }, { destination: 'outline' }]],
  [{ kind: 'proposals' }, [{ projectId, outlineView: 'timeline' }, { destination: 'outline' }]],
  [{ kind: 'project-synopsis' }, [{ destination: 'work_home' }]],
  [{ kind: 'asset' }, [{ destination: 'reference_library' }]],
  [{ kind: 'chapter', artifactId: 'c1' }, [{ destination: 'writing', chapterId: 'c1' }]],
  [{ kind: 'report', artifactId: 'r1' }, [{}]],
])('%j opens the novel where it is shown', async (artifact, steps) => {
  expect(await open(artifact)).toEqual(steps)
})

// The rejection is caught inside `openProjectArtifact`, so the promise still resolves, with no
// step recorded.
test('a novel that cannot be opened leaves nothing behind', async () => {
  expect(await open({ kind: 'project-rules' }, () => Promise.reject(new Error('gone')))).toEqual([])
})

test('a view that the guide asks for is shown once, by the novel that it was asked of', () => {
  openGuideIntent({ kind: 'outline', view: 'timeline' }, projectId, {
    requestView: useGuideNavigationStore.getState().requestView,
    openProject: () => {},
  })
  // Collects one value per drawing. The first drawing gets the view, then the effect clears the
  // store, and that change draws again with undefined.
  const shownBy = (id: string) => {
    const shown: unknown[] = []
    renderHook(() => shown.push(useGuideViewIntent(id, 'outlineView')))
    return shown
  }
  // Has to run first: the other novel must leave the request in place for the one it was meant
  // for.
  expect(shownBy('another')).toEqual([undefined])
  expect(shownBy(projectId)).toEqual(['timeline', undefined])
  expect(useGuideNavigationStore.getState().pendingView).toBeNull()
})
