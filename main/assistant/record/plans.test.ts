/*
 * Stores raw values in a session's plan column and reads them back: what cannot be a plan gives
 * null, and gaps in a real one are filled with defaults.
 */
import { expect, test } from 'vitest'
import { createEmptyAccountDatabase } from '../../runtime/index.ts'
import { getActivePlanSet } from './plans.ts'
import { createAiAssistantSession } from './sessions/sessions.ts'

test('a stored plan holds as far as it can be read', () => {
  const connection = createEmptyAccountDatabase()
  createAiAssistantSession(connection, { scopeType: 'global' }, 's')
  const store = connection.prepare('UPDATE ai_assistant_sessions SET active_plan_json = ?')
  // The first three fail `json_valid` in the query; the last two parse but fail the schema, which
  // wants an object with at least one chapter.
  for (const damaged of [null, '', '{', '[]', '{"batchId":"b","chapters":[]}']) {
    store.run(damaged)
    expect(getActivePlanSet(connection, 's')).toBeNull()
  }
  // From before plans had a name of their own.
  store.run(JSON.stringify({ chapters: [{ chapterId: 'c', goal: 'Mei leaves.' }] }))
  expect(getActivePlanSet(connection, 's')).toMatchObject({
    masterArc: null,
    chapters: [{ chapterId: 'c', goal: 'Mei leaves.', status: 'pending' }],
  })
})
