/*
 * Runs the open state of a novel against an empty account database: patches, repeated opening, and
 * stored JSON that cannot be parsed. The clock stands still, so the expected times follow from the
 * code alone.
 */
import { expect, test, vi } from 'vitest'
import { createEmptyAccountDatabase, type Env, systemEnv } from '../../runtime/index.ts'
import { getProjectOpenState, markProjectOpened, updateProjectOpenState } from './index.ts'

/**
 * With the clock fixed at 1000, a later time can come only from the rule that keeps two openings
 * apart.
 */
const env: Env = { ...systemEnv, now: () => 1000 }

function openNovel() {
  const connection = createEmptyAccountDatabase()
  connection.exec("INSERT INTO projects (id, title, created_at, updated_at) VALUES ('p', 'Tides', 0, 0)")
  return connection
}

test('a patch changes what it names, null clears what may be empty', () => {
  const connection = openNovel()
  const cursor = { chapterId: 'c', paragraphIndex: 4, updatedAt: 9 }
  expect(
    updateProjectOpenState(
      connection,
      {
        projectId: ' p ',
        lastOpenChapterId: 'c',
        lastCursorPosition: cursor,
        writingResumeNote: 'The storm',
      },
      env,
    ),
  ).toMatchObject({ lastDestination: 'work_home', lastOpenedAt: 1000, aiAssistantWorkspace: null })
  // Finds the row that was written under ' p ', which shows that the ID is trimmed before it is
  // stored.
  updateProjectOpenState(connection, { projectId: 'p', lastDestination: 'writing' }, env)
  updateProjectOpenState(
    connection,
    { projectId: 'p', lastOpenChapterId: null, writingResumeNote: null },
    env,
  )
  // The same patch gave null twice: it clears the chapter, but the note stays, because null counts
  // there as absent. Only an empty text empties the note.
  expect(getProjectOpenState(connection, 'p')).toMatchObject({
    lastDestination: 'writing',
    lastOpenChapterId: null,
    lastCursorPosition: cursor,
    writingResumeNote: 'The storm',
  })
  expect(updateProjectOpenState(connection, { projectId: 'p', writingResumeNote: '' }, env)).toMatchObject({
    writingResumeNote: '',
  })
})

test('opening twice within a millisecond keeps the order and the rest', () => {
  const connection = openNovel()
  expect(markProjectOpened(connection, 'p', env).lastOpenedAt).toBe(1000)
  updateProjectOpenState(connection, { projectId: 'p', lastDestination: 'outline' }, env)
  // The stored time is 1000 and so is the clock, so max(1000, 1000 + 1) gives 1001.
  expect(markProjectOpened(connection, 'p', env)).toMatchObject({
    lastOpenedAt: 1001,
    lastDestination: 'outline',
  })
})

test('a field that cannot be read falls back and leaves its text out of the log', () => {
  const connection = openNovel()
  markProjectOpened(connection, 'p', env)
  connection.exec(`
    UPDATE project_open_state SET writing_assistant_preferences_json = '{secret', last_cursor_position_json = '[x'
  `)
  const log = vi.spyOn(console, 'info').mockReturnValue()
  expect(getProjectOpenState(connection, 'p')).toMatchObject({
    writingAssistantPreferences: { isCollapsed: false, expandedPanels: [] },
    lastCursorPosition: null,
  })
  // One entry for each of the two broken columns.
  expect(log).toHaveBeenCalledTimes(2)
  expect(log.mock.calls.join()).not.toContain('secret')
})
