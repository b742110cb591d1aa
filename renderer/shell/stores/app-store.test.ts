/*
 * Checks the state that carries the author from place to place: which novel is entered and where,
 * what it remembers, requests that wait for a page, and the helpers for going forward and for
 * recent novels. Wishes and requests follow one pattern: they are stored under a novel's id and
 * handed out once to whoever asks with that id. Since the store is shared, its first state is put
 * back before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { useAppStore } from './app-store.ts'
import { selectRecentProjects } from './recent-projects.ts'
import { moveCursor } from './use-can-go-forward.ts'

/**
 * Holds the actions as well as the values, which is why it can replace the whole state below.
 */
const initial = useAppStore.getState()
const store = () => useAppStore.getState()
beforeEach(() => useAppStore.setState(initial, true))

test('entering a novel keeps the place within the same one and starts fresh in another', () => {
  store().enterProjectWorkspace('tides', { destination: 'writing', chapterId: 'one' })
  useAppStore.setState({ outlineVolumeId: 'volume' })
  store().enterProjectWorkspace('tides')
  expect(store()).toMatchObject({
    activeWorkspaceDestination: 'writing',
    selectedChapterId: 'one',
    outlineVolumeId: 'volume',
  })
  // Another novel without a wish of its own begins at `work_home`, and no chapter or volume is
  // carried over from the last one.
  store().enterProjectWorkspace('bridge')
  expect(store()).toMatchObject({
    activeProjectScope: 'bridge',
    activeWorkspaceDestination: 'work_home',
    selectedChapterId: null,
    outlineVolumeId: null,
  })
})

test('what a novel remembers gives way to a wish that waits for it', () => {
  const remembered = { lastDestination: 'outline', lastOpenChapterId: 'nine' } as const
  store().enterProjectWorkspace('tides', { chapterId: 'one' })
  // The wish for chapter `one` has not been consumed yet, so the remembered `nine` must not
  // replace it.
  store().restoreProjectWorkspace('tides', remembered)
  expect(store().selectedChapterId).toBe('one')

  // Asking for the wrong novel gives null and leaves the wish waiting, as the next call shows.
  expect(store().consumeProjectEntryIntent('bridge')).toBeNull()
  expect(store().consumeProjectEntryIntent('tides')).toEqual({
    projectId: 'tides',
    destination: 'work_home',
    chapterId: 'one',
  })
  expect(store().consumeProjectEntryIntent('tides')).toBeNull()

  // `tides` is the active novel, so what `bridge` remembers changes nothing.
  store().restoreProjectWorkspace('bridge', remembered)
  expect(store().activeWorkspaceDestination).toBe('work_home')
  store().restoreProjectWorkspace('tides', remembered)
  expect(store()).toMatchObject({ activeWorkspaceDestination: 'outline', selectedChapterId: 'nine' })
  // A remembered chapter of null does not clear the selection: `nine` stays while the destination
  // changes.
  store().restoreProjectWorkspace('tides', { lastDestination: 'writing', lastOpenChapterId: null })
  expect(store()).toMatchObject({ activeWorkspaceDestination: 'writing', selectedChapterId: 'nine' })
})

test('a request is handed out once, and only to the novel that it names', () => {
  store().requestWritingCreate({ projectId: 'tides', kind: 'chapter' })
  // A refused question does not use the request up; only the matching one does.
  expect(store().consumeWritingCreateRequest('bridge')).toBeNull()
  expect(store().consumeWritingCreateRequest('tides')).toMatchObject({ kind: 'chapter' })
  expect(store().consumeWritingCreateRequest('tides')).toBeNull()
})

test('a step forward is possible after going back, until a new place is opened', () => {
  // Each step starts from the cursor that the one before returned, so the order of the calls below
  // matters.
  let cursor = { current: 0, last: 0 }
  const canGoForward = (kind: string, position: number) => {
    cursor = moveCursor(cursor, kind, position)
    return cursor.current < cursor.last
  }
  expect(canGoForward('PUSH', 1)).toBe(false)
  expect(canGoForward('PUSH', 2)).toBe(false)
  expect(canGoForward('GO', 0)).toBe(true)
  expect(canGoForward('FORWARD', 1)).toBe(true)
  // Replacing the present place opens no new one, so the step ahead remains possible.
  expect(canGoForward('REPLACE', 1)).toBe(true)
  expect(canGoForward('PUSH', 2)).toBe(false)
})

test('recent novels: last opened first, never opened last', () => {
  // The index serves as the id: novel 3 was opened at 9 and novel 1 at 5, while 0 and 2 were never
  // opened and keep their order at the end.
  const novels = [null, 5, null, 9].map((lastOpenedAt, id) => ({ id, lastOpenedAt }))
  expect(selectRecentProjects(novels).map(({ id }) => id)).toEqual([3, 1, 0, 2])
  // A negative count gives an empty list; it does not count from the end, which would leave three
  // novels.
  expect(selectRecentProjects(novels, -1)).toEqual([])
})
