/*
 * Opens an account at schema version 176 in which a batch of chapters was stopped halfway, and
 * checks that its traces can still be read and undone. The rows hang together by their ids: the
 * journal's calls name chapter c0, the revision "copy" and batch b, and the notification leads to
 * the same batch. Both tests use the one program; the first puts an earlier chapter text back, the
 * second only looks.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { type Conversation, log } from '../conversation.ts'
import { conversation, openEarlier, show } from './earlier-account.ts'

const now = Date.now()
/**
 * By position these belong to chapters c0 to c4. The two synced ones and the one with committed
 * prose make "3 of 5"; the blocked one at index 3 is "Fog", the next in line.
 */
const UNITS = [
  { status: 'synced', word_count: 3120, handoff_note: 'Mei still has the letter.' },
  { status: 'prose_committed', word_count: 2890 },
  { status: 'synced', word_count: 3005 },
  { status: 'blocked', word_count: null },
  { status: 'pending', word_count: null },
]
/**
 * One call is journaled as three events: its start, its arguments in a single delta, and its
 * result. The tool's name doubles as the call's id, so a tool can appear only once in a
 * conversation.
 */
const call = (toolName: string, args: object, result: object): [string, object][] => {
  const event = { type: 'tool_call', toolCallId: toolName }
  return [
    ['task', { event: { ...event, phase: 'start', toolName } }],
    ['task', { event: { ...event, phase: 'args', delta: JSON.stringify(args) } }],
    ['task', { event: { ...event, phase: 'result', resultPreview: JSON.stringify(result) } }],
  ]
}
const entities = [
  { draftId: 'm', name: 'Mei', type: 'character', coreSetting: 'Rows the ferry.' },
  { draftId: 'q', name: 'The quay', type: 'location' },
]
/**
 * The ends are draft ids from the list above, so this reads "Mei lives at The quay".
 */
const relations = [{ sourceRef: 'm', targetRef: 'q', label: 'lives at' }]
/**
 * "copy" is the stored revision with the text "Before.", and 2 is the body revision that the
 * chapter still has. Together they say which text to bring back and that the chapter is as the
 * call left it.
 */
const undo = { chapterId: 'c0', revisionId: 'copy', bodyRevision: 2 }
const rows = conversation('s', {
  journal: [
    ...call('create_world_and_entities', { entities, relations }, { success: true }),
    ...call('write_chapter_content', { chapterId: 'c0', content: 'It rained.' }, { ok: true, ...undo }),
    ...call('launch_hosted_batch', {}, { success: true, batchId: 'b' }),
    ['completed', { finalText: 'They are being written.' }],
  ],
})

let talk: Conversation
beforeAll(async () => {
  // The conversation's rows are spread in first and its session is then given again, so that the
  // later entry wins and ties it to the novel instead of the global scope.
  talk = await openEarlier(176, {
    projects: [{ id: 'p', title: 'Tides', language: 'en-US', created_at: now, updated_at: now }],
    // The third one was deleted since.
    chapters: ['Rain', 'Wind', 'Snow', 'Fog', 'Ice'].map((title, index) => ({
      id: `c${index}`,
      project_id: 'p',
      title,
      order_index: index + 1,
      plain_text: 'It rained.',
      body_revision: 2,
      deleted_at: index === 2 ? now : null,
    })),
    hosted_batches: [
      {
        id: 'b',
        project_id: 'p',
        approved_plan_hash: 'h',
        status: 'paused',
        active_slot: 1,
        plan_snapshot_json: '{}',
        provider_id: 'm',
        model_id: 'm',
        updated_at: now,
      },
    ],
    hosted_batch_units: UNITS.map((unit, index) => ({
      ...unit,
      id: `u${index}`,
      batch_id: 'b',
      chapter_id: `c${index}`,
      unit_index: index,
    })),
    notifications: [
      {
        id: 'n',
        source_key: 'batch:b',
        kind: 'hosted-batch',
        outcome: 'paused',
        target_json: JSON.stringify({ kind: 'batch', projectId: 'p', batchId: 'b' }),
        item_count: 3,
        attention: 'action',
        occurred_at: now,
        event_key: 'paused',
        timeline_json: JSON.stringify([{ outcome: 'paused', occurredAt: now, reasonCode: null }]),
      },
    ],
    chapter_revisions: [
      {
        id: 'copy',
        chapter_id: 'c0',
        project_id: 'p',
        title: 'Rain',
        plain_text: 'Before.',
        source: 'agent_write',
      },
    ],
    ...rows,
    ai_assistant_sessions: [{ ...rows.ai_assistant_sessions![0], scope_type: 'project', project_id: 'p' }],
  })
})
// If opening the account fails, talk was never set, and the failure should not be hidden by a
// second one here.
afterAll(() => talk?.end())

test('what an earlier call has made opens beside it, and the text before a chapter that it wrote comes back', async () => {
  const { page } = talk
  await show(talk, 's')
  await log(page).getByText('Mei, The quay').hover()
  await page.getByRole('button', { name: 'Open beside: Added at the time' }).click()
  await page.getByRole('region', { name: 'Added at the time' }).getByText('lives at').waitFor()
  await log(page).getByRole('button', { name: 'Rain changed' }).click()
  await log(page).getByRole('button', { name: 'Undo' }).click()
  await log(page).getByText('The earlier text is back.').waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])
  // The word count tells the two texts apart: "It rained." has two words, the restored "Before."
  // has one. The chapter also has to come first among the latest, as the list is cut to one.
  const [chapter] = await talk.program.ask(
    (api) => api.listLatestChapters({ projectId: 'p', limit: 1 }),
    undefined,
  )
  expect(chapter).toMatchObject({ title: 'Rain', wordCount: 1 })
})

test('what an earlier version has written by itself is told in its conversation, its notification and its novel', async () => {
  const { page } = talk
  await show(talk, 's')
  // The chapter deleted since is one of the three: it was written, and the sum does not change
  // afterwards.
  await log(page).getByText('It stopped with 3 of 5 chapters written.').waitFor()
  await log(page).getByRole('button', { name: 'Hosted writing' }).click()
  await log(page).getByText('Mei still has the letter.').waitFor()

  await page.evaluate(`location.hash = '#/notifications?notification=n'`)
  await page.getByText('“Fog” was next.').waitFor()
  // The stored notification asks for action, but the page must not claim to wait for the author.
  // count() doesn't wait, so it follows a text that shows the page is filled.
  expect(await page.getByText('Waiting for you').count()).toBe(0)
  expect(await accessibilityFaultsOf(page, 'main')).toEqual([])
  await page.getByRole('button', { name: 'Rain' }).click()
  await page.getByRole('complementary', { name: 'Chapter report' }).waitFor()
  await page.getByRole('button', { name: 'Novel', exact: true }).click()
  await page.emulateMedia({ colorScheme: 'dark' })
  // "Snow" has a deletion date, so its unit stays in the list without its title.
  await page.getByRole('region', { name: 'Hosted writing' }).getByText('Deleted chapter').waitFor()
})
