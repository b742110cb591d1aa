/*
 * Checks where resumeNovel leads, given a wish and the state in which the novel was left. Each row
 * enters the workspace with its wish, resumes, and compares destination and chapter in the shared
 * store.
 */
import { beforeEach, expect, test } from 'vitest'
import type { ProjectOpenState } from '../../../shared/novel/index.ts'
import { useAppStore } from '../../shell/index.ts'
import { resumeNovel } from './resume-novel.ts'

const initial = useAppStore.getState()
// The second argument replaces the whole state instead of merging into it, so that nothing one row
// sets reaches the next.
beforeEach(() => useAppStore.setState(initial, true))

const left = { lastDestination: 'outline', lastOpenChapterId: 'storm' } as ProjectOpenState

test.each([
  ['without a wish the novel opens where it was left', undefined, left, ['outline', 'storm']],
  ['a novel that was never opened has its own beginning', undefined, null, ['work_home', null]],
  ['a wish to write leads to the last chapter', { destination: 'writing' }, left, ['writing', 'storm']],
  [
    'a wish for a chapter leads there',
    { destination: 'writing', chapterId: 'ebb' },
    left,
    ['writing', 'ebb'],
  ],
  ['another place chooses no chapter', { destination: 'settings' }, left, ['settings', null]],
] as const)('%s', (_name, wish, openState, expected) => {
  useAppStore.getState().enterProjectWorkspace('tides', wish)
  resumeNovel('tides', openState)
  const { activeWorkspaceDestination, selectedChapterId, pendingProjectEntryIntent } = useAppStore.getState()
  expect([activeWorkspaceDestination, selectedChapterId]).toEqual(expected)
  // Whatever the row, no wish may be left over once it has been followed.
  expect(pendingProjectEntryIntent).toBeNull()
})
