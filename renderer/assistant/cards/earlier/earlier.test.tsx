/*
 * Renders stored calls through `ToolView` and checks what a reader would see. `show` builds an
 * item, draws it and returns the text of the page; a table checks the sentence of each call and,
 * where given, what opening it reveals. The other tests draw every earlier tool name with
 * unreadable data and take back a memory and a chapter. The API is mocked with default answers set
 * before each test, so a test that needs others must set them before it calls `show`.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { earlierToolNames } from '../../../../shared/assistant/earlier-tools.ts'
import type { AssistantInteraction, ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { loadAssistantTexts } from '../../../shell/index.ts'
import { RunContext, ToolView } from '../index.ts'

/**
 * `vi.mock` is moved above the imports, so the object that its factory uses has to be hoisted with
 * it.
 */
const api = vi.hoisted(() => ({
  getAsset: vi.fn(),
  getChapter: vi.fn(),
  listOutlineNodes: vi.fn(),
  listSubagents: vi.fn(),
  listChapterRevisions: vi.fn(),
  restoreChapterRevision: vi.fn(),
  getActivePlan: vi.fn(),
  listAiAssistantSessionGroups: vi.fn(),
  listUserMemories: vi.fn(),
  deleteUserMemory: vi.fn(),
  // These are plain functions, so `resetAllMocks` leaves them alone and each subscription still
  // returns a function that ends it.
  onDataChanged: () => () => {},
  onAiAssistantRunSummariesChanged: () => () => {},
  onAiAssistantSessionUpdated: () => () => {},
  onActivePlanChanged: () => () => {},
}))
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: api }))
// Opening a document does nothing here.
vi.mock('../../dock/use-open-artifact.ts', () => ({ useOpenArtifact: () => () => {} }))

beforeEach(async () => {
  // The reset has to come first. It clears what the last test set, such as a rejected deletion,
  // and would take the defaults with it if it came after them.
  vi.resetAllMocks()
  // These answers supply names where a call gives only ids: `{ assetId: 'a' }` is expected as `Mei
  // changed`, and chapter `c` as Rain or chapter 4.
  api.getAsset.mockResolvedValue({ name: 'Mei' })
  api.getChapter.mockResolvedValue({ title: 'Rain', orderIndex: 4 })
  api.getActivePlan.mockResolvedValue(null)
  // Session `s` is the one that `show` puts into the run context.
  api.listAiAssistantSessionGroups.mockResolvedValue([{ sessions: [{ id: 's', projectId: 'p' }] }])
  // The volume id `v` is expected to be told as `The isle`.
  api.listOutlineNodes.mockResolvedValue([{ id: 'v', title: 'The isle' }])
  api.listSubagents.mockResolvedValue([])
  // The only revision that is kept, so a receipt naming `gone` points to none.
  api.listChapterRevisions.mockResolvedValue([{ id: 'copy' }])
  // The expected sentences come from these texts, so they must be loaded before anything is drawn.
  await loadAssistantTexts()
})
afterEach(cleanup)

/**
 * Counts through the whole file, so that no two calls share an id and nothing kept under one
 * passes from test to test.
 */
let ids = 0
/**
 * Strings are passed on as they are, which lets a test hand in broken JSON; other values are
 * stringified. `fields` is spread last and can replace the state or the result, or add an
 * interaction.
 */
async function show(toolName: string, args: unknown, result: unknown, fields: Partial<ToolItem> = {}) {
  const id = `call-${++ids}`
  const item: ToolItem = {
    id,
    kind: 'tool',
    sequence: 1,
    startedAt: 1,
    toolCallId: id,
    toolInstanceId: id,
    toolName,
    state: 'completed',
    argsText: typeof args === 'string' ? args : JSON.stringify(args),
    resultPreview: typeof result === 'string' ? result : JSON.stringify(result),
    ...fields,
  }
  // The asynchronous `act` lets the mocked promises settle and their updates reach the page before
  // its text is read.
  await act(async () => {
    render(
      <RunContext value={{ sessionId: 's', runId: 'r' }}>
        <ToolView item={item} />
      </RunContext>,
    )
    // Waits for this module too, so that whatever imports it on demand can be drawn before `act`
    // ends.
    await import('./index.ts')
  })
  // The texts of neighbouring elements run together without a space, hence expectations such as
  // `Ebb changedFlood added`.
  return document.body.textContent
}
/**
 * An approval answered with no, for calls that were never carried out.
 */
const refused = { kind: 'approval', status: 'answered', approved: false, inputPreview: '{}' }

// Each entry holds the tool name, its arguments, its result, a sentence expected at once and,
// optionally, a text expected after opening the row. In the first, Mei is referred to by the draft
// id `m` and Quay, which has none, by its name, so the relation reads `Mei → Quay`.
test.each<[string, object, unknown, string, string?]>([
  [
    'create_world_and_entities',
    {
      entities: [
        { draftId: 'm', name: 'Mei', type: 'character', coreSetting: 'Rows the ferry.' },
        { name: 'Quay' },
      ],
      relations: [{ sourceRef: 'm', targetRef: 'Quay', label: 'lives at' }],
    },
    { success: true },
    'Mei, Quay, Mei → Quay added',
    'Rows the ferry.',
  ],
  ['update_asset', { assetId: 'a', occurredAtSort: 0 }, {}, 'Mei changed', 'Story time0'],
  [
    'update_asset',
    { assetId: 'a', taboos: 'Swim.', exceptions: 'In June.' },
    {},
    'Mei changed',
    'Would neverSwim.ExceptionsIn June.',
  ],
  ['get_event_context', { eventId: 'e' }, { event: null }, '0 found', 'Nothing is recorded yet.'],
  ['get_event_context', { eventId: 'e' }, {}, '0 found', 'Nothing is recorded yet.'],
  ['read_events', { eventId: 'e' }, { chain: {} }, '0 found', 'Nothing is recorded yet.'],
  ['update_asset', { assetId: 'a', name: 'May' }, { success: false }, 'Mei not changed', 'May'],
  [
    'upsert_outline',
    { nodes: [{ id: 'n', title: 'Ebb' }, { title: 'Flood' }] },
    {},
    'Ebb changedFlood added',
  ],
  [
    'write_chapter_content',
    { chapterId: 'c', mode: 'append', content: 'It rained.' },
    { ok: true },
    'Rain changedadded behind what was there · 2 words',
    'It rained.',
  ],
  ['upsert_project_document', { synopsis: 'A ferry.' }, { ok: true }, 'Novel overview changed', 'A ferry.'],
  [
    'upsert_pitch_brief',
    { writes: [{ section: 'premise', content: 'A ferry.' }] },
    {},
    'Story pitch changed',
    'A ferry.',
  ],
  [
    'write_chapter_plan',
    { chapters: [{ chapterId: 'c', goal: 'She leaves.' }] },
    {},
    'Writing plan for chapter 4',
    'She leaves.',
  ],
  ['delete_skill', { name: 'letters' }, {}, 'letters deleted'],
  ['delete_skill', { name: 'letters' }, { ok: true, status: 'staged' }, 'Delete letterskept as a draft'],
  [
    'manage_document',
    { content: 'It rained.' },
    { ok: true, status: 'discarded', kind: 'chapter', title: 'Rain' },
    'Change Raindraft discarded',
  ],
  [
    'edit_document',
    { kind: 'chapter', name: 'Rain' },
    { ok: true, status: 'staged' },
    'Change Rainkept as a draft',
  ],
  [
    'search_global_assets',
    { query: 'M' },
    [{ id: 'a', name: 'Mei', type: 'Character', importance: 5, tags: ['ferry'] }],
    '1 found',
    'MeiCore · ferry',
  ],
  [
    'read_event_chain',
    {},
    { event: { name: 'The storm' }, chain: { nodes: [{ name: 'The end', visibleAtAnchor: false }] } },
    'The storm',
  ],
  [
    'search_documents',
    { query: 'rain' },
    { items: [{ title: 'Rain', kind: 'chapter' }] },
    'Search for “rain”',
    'Rain',
  ],
  [
    'update_outline_nodes',
    { updates: [{ id: 'n', title: 'Ebb', summary: '', volumeId: 'v', povAssetId: 'a' }] },
    {},
    'Ebb changed',
    'VolumeThe islePoint of viewMeiOutlineemptied',
  ],
  [
    'upsert_pitch_brief',
    { writes: [{ section: 'premise', content: 'A ferry.' }] },
    { conflicts: [{ section: 'premise', code: 'brief_consumed' }] },
    'Story pitch not changedPremiseA ferry.A novel was made from this pitch',
  ],
  [
    'mark_chapter_synced',
    {},
    {
      ledgerChanges: { total: 4, event: 3, relation: 1 },
      changes: [{ kind: 'event', summary: 'The storm', stale: true }],
      assetsLinked: { created: 2 },
    },
    'Note what changed in the story4 found',
    'EventsThe stormout of dateand 2 moreRelationships1Appearing2 linked',
  ],
  [
    'fetch_plotlines',
    {},
    {
      name: 'The letter',
      total: 12,
      timeline: [
        {
          meaning: 'She hides it.',
          chapterOrder: 2,
          lifecycleAction: 'reopen',
          opensPromises: [{ description: 'He will read it.', dueChapterOrder: 9 }],
        },
        { chapterOrder: 4, lifecycleAction: 'resolve' },
      ],
    },
    'The letter12 found',
    'She hides it.Chapter 2 · ActiveChapter 4 · ResolvedPromisesHe will read it.Chapter 2 · by chapter 9',
  ],
  [
    'fetch_chapter_information',
    {},
    [{ title: 'Rain', orderIndex: 4, wordCount: 1200, assets: [{ name: 'Mei', type: 'character' }] }],
    '1 found',
    'Chapter 4 · 1,200 wordsAppearingMeiRain',
  ],
  ['fetch_plotlines', {}, { found: false, timeline: [] }, 'Look up plotlines', 'Nothing is recorded yet.'],
  [
    'view_asset_ledger',
    {},
    { assets: [{ assetId: 'a', states: [{ facet: 'Hand', value: 'broken' }] }] },
    '1 found',
    'Mei · Hand · broken',
  ],
  [
    'read_events',
    {},
    {
      event: {
        name: 'The storm',
        owningEntries: [{ plotlineName: 'The letter', summary: 'It gets wet.' }],
        supersession: { status: 'superseded', replacement: {} },
      },
    },
    'The storm',
    'The letter · It gets wet.Replaced bytold later in the book',
  ],
  ['send_subagent_message', { subagentId: 'h', content: 'Go on.' }, { cancelled: true }, 'Stopped“Go on.”'],
  [
    'publish_deconstruction_result',
    { report: { title: 'Tides', summary: { thesis: 'It rains.' } } },
    {},
    'TidesIt rains.',
  ],
  ['write_deconstruction_template', { title: 'Tides', structure: { beats: [{}, {}] } }, {}, 'TidesBeats: 2'],
  // Tools that there still are gave other results then.
  ['prepare_chapter_sync', {}, { title: 'Rain', events: [{}, {}], states: [] }, '2 to review'],
  ['read_skill', { name: 'letters', reference: 'short' }, { body: 'x' }, 'letters/short'],
  [
    'read_skill',
    { name: 'letters', reference: 'long' },
    { body: 'x', referenceFallback: {} },
    'no reference “long”',
  ],
  ['list_skills', {}, { items: [] }, 'Look up a skill'],
  [
    'manage_skill',
    { action: 'create', name: 'letters' },
    { ok: true, status: 'draft' },
    'Change a skill · letterskept as a draft',
  ],
  [
    'sync_chapter_story',
    { chapterId: 'c' },
    { ok: true, status: 'committed', details: { chapterTitle: 'Rain', syncedAt: 1 } },
    'Story record of Rain updated',
  ],
])('%s %j is told in a sentence', async (name, args, result, sentence, detail) => {
  // Checked before any click, so the sentence has to be visible without opening the row.
  expect(await show(name, args, result)).toContain(sentence)
  // The first button on the page has to be the one that opens the row, or the detail would not
  // appear.
  if (detail) await act(async () => void fireEvent.click(screen.getAllByRole('button')[0]!))
  if (detail) expect(document.body.textContent).toContain(detail)
  // Matters for `read_event_chain`, whose chain holds a node named `The end` with
  // `visibleAtAnchor: false`. It must not be given away, opened or not.
  expect(document.body.textContent).not.toContain('The end')
})

test('whatever became of a call, its row has a name and shows nothing raw', async () => {
  // Each name is drawn as completed, failed, never carried out, and refused.
  for (const name of earlierToolNames) {
    for (const fields of [
      {},
      { state: 'error' },
      { state: 'unexecuted', resultPreview: null },
      { state: 'unexecuted', resultPreview: null, interaction: refused as AssistantInteraction },
    ] as Partial<ToolItem>[]) {
      // The arguments break off inside a string and the result is no JSON, though it has braces
      // that would show if it were printed. In the last two cases the null from `fields` replaces
      // that result.
      const text = await show(name, '{"content":"half a sen', 'All "done": {"a":1}', fields)
      // The page has to start with a letter of any script, so a row that starts with a sign or has
      // no text fails. The name as second argument tells which tool it was.
      expect(text, name).toMatch(/^\p{L}/u)
      expect(text, name).not.toMatch(/[{}]|Something else/)
      // `afterEach` runs only after the whole test. Without this the first row would stay at the
      // start of the page, and the match would see that one each time.
      cleanup()
    }
  }
})

test('a memory can be taken back as long as it says what was noted, and a failure is told', async () => {
  const noted = { mode: 'created', memoryId: 'm' }
  const args = { content: 'No dreams.', scope: 'user' }
  // Same id, but the memory no longer says just what the call noted, so no button may be offered.
  api.listUserMemories.mockResolvedValueOnce([{ id: 'm', content: 'No dreams, but one.' }])
  await show('upsert_memory', args, noted)
  expect(screen.queryByRole('button', { name: 'Undo' })).toBeNull()
  cleanup()
  // Now the content is the noted one again, so the button has to be there. The rejected deletion
  // then has to end in a message.
  api.listUserMemories.mockResolvedValue([{ id: 'm', content: 'No dreams.' }])
  api.deleteUserMemory.mockRejectedValue(new Error('Gone'))
  await show('upsert_memory', args, noted)
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Undo' })))
  // `getByText` throws when it finds nothing, so this line is the check.
  screen.getByText('Unable to delete this memory. Please try again.')
})

test('a written chapter can be taken back while the text from before it is kept, and a refusal is told', async () => {
  // Looks at the page anew each time, because `written` draws it again, and gives null where there
  // is no button.
  const undo = () => screen.queryByRole('button', { name: 'Undo' })
  // The old row is removed first, so that the first button belongs to the new one. The row is then
  // opened before anyone looks for the undo.
  const written = async (result: object) => {
    cleanup()
    await show('write_chapter_content', { content: 'It rained.' }, result)
    await act(async () => void fireEvent.click(screen.getAllByRole('button')[0]!))
  }
  // A complete receipt, which the cases below spoil in different ways.
  const receipt = { chapterId: 'c', revisionId: 'copy', bodyRevision: 7 }
  // A negative body revision, a revision that is not among the kept ones, and a committed result
  // with the receipt beside `details` instead of inside it: none of them may offer an undo.
  for (const other of [
    { ...receipt, bodyRevision: -1 },
    { ...receipt, revisionId: 'gone', chapterId: 'd' },
    { ...receipt, status: 'committed' },
  ]) {
    await written({ ok: true, ...other })
    expect(undo()).toBeNull()
  }
  // The same receipt counts once it lies in the `details` of a committed result.
  await written({ ok: true, status: 'committed', details: receipt })
  // The error carries its code as JSON in the message.
  api.restoreChapterRevision.mockRejectedValue(new Error(JSON.stringify({ code: 'CONFLICT' })))
  await act(async () => void fireEvent.click(undo()!))
  // Revision and body revision come from the receipt; the chapter id is not passed along.
  expect(api.restoreChapterRevision).toHaveBeenCalledWith({ revisionId: 'copy', bodyRevision: 7 })
  // There must be an alert with some text; its wording is left open.
  expect(screen.getByRole('alert').textContent).not.toBe('')
})
