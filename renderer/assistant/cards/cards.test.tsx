/*
 * Draws cards against a mocked program interface and checks what the author reads, what can be
 * pressed and what is sent back. Builders make calls, proposals and questions with fresh ids;
 * `show` and `press` wrap drawing and clicking in an awaited `act`, so that the answers of the
 * mocks are in before a test looks. Words that were not sent outlast a card, which several tests
 * rely on and others avoid by a session of their own.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { AssistantInteraction, ToolItem } from '../../../shared/assistant/turn/index.ts'
import { RECEIVED_NOTICE } from '../../../shared/research/index.ts'
import { loadAssistantTexts, onApproved, selectAccountStorage } from '../../shell/index.ts'
import { readUnsent } from '../composer/unsent.ts'
import { forgetUnsent } from '../unsent-storage.ts'
import { giveWordsForNo } from './decisions/index.ts'
import { ApprovalGroup, AskQuestionGroup, RunContext, ToolView } from './index.ts'

/**
 * `vi.mock` is lifted above the imports, so the object its factory hands out has to be lifted as
 * well.
 */
const api = vi.hoisted(() => ({
  getChapterToolPreview: vi.fn(),
  respondToAiAssistantApproval: vi.fn(),
  respondToAiAssistantAsk: vi.fn(),
  listPlotlineProposals: vi.fn(),
  listPlotlines: vi.fn(),
  attachPlotlineProposal: vi.fn(),
  // A plain function, which the reset before each test leaves alone: whoever subscribes still gets
  // something to unsubscribe with.
  onDataChanged: () => () => {},
}))
vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: api }))

/**
 * The usual preview: a change that is ready to be shown and can therefore be approved.
 */
const CHANGE = { status: 'ready', before: 'No dreams.', after: 'No sheep.', canUndo: false }
const RUN = { sessionId: 's', runId: 'r' }

beforeEach(async () => {
  // Takes away implementations as well as recorded calls. Each test has to set the answers it
  // needs; an unset mock returns undefined.
  vi.resetAllMocks()
  selectAccountStorage('mei')
  localStorage.clear()
  await loadAssistantTexts()
})
afterEach(cleanup)

/**
 * Counts on through all tests, so a proposal never finds a reason kept under the same interaction
 * id by an earlier one.
 */
let ids = 0
/**
 * A completed call by default. `fields` are spread last, so a test can replace whatever it needs
 * to.
 */
function call(toolName: string, fields: Partial<ToolItem> = {}): ToolItem {
  const id = `call-${++ids}`
  return {
    id,
    kind: 'tool',
    sequence: ids,
    startedAt: 1,
    toolCallId: id,
    toolInstanceId: id,
    toolName,
    state: 'completed',
    argsText: '{"kind":"project-rules"}',
    resultPreview: null,
    ...fields,
  }
}
/**
 * The target is packed as JSON because `targetOf` parses it out of `inputPreview`. The interaction
 * takes the id of the item, which is why tests expect `item.id` as `interactionId`.
 */
function proposal(toolName = 'edit_document', target: object = { title: 'Writing rules' }): ToolItem {
  const inputPreview = JSON.stringify({ target })
  const item = call(toolName, { state: 'approval_required' })
  const interaction = { kind: 'approval', interactionId: item.id, toolName, inputPreview, status: 'pending' }
  return { ...item, interaction: interaction as AssistantInteraction }
}
/**
 * Both variants have the same words and labels, and so the same draft key.
 */
const question = (variant: 'single' | 'multiple'): ToolItem => {
  const options = [{ label: 'Wren' }, { label: 'Hobb' }]
  const questions = [{ question: 'Who?', options, variant }]
  const item = call('ask', { state: 'approval_required' })
  return { ...item, interaction: { kind: 'ask', interactionId: item.id, questions, status: 'pending' } }
}

/** Draws cards, and waits until they know what they change. */
const show = (...items: ToolItem[]) => showIn(RUN, ...items)
/**
 * A single item is drawn by its own view, several by the group that can approve them together.
 */
async function showIn(run: typeof RUN, ...items: ToolItem[]) {
  const [only] = items
  await act(async () => {
    render(
      <RunContext value={run}>
        {items.length > 1 ? <ApprovalGroup items={items} /> : <ToolView item={only!} />}
      </RunContext>,
    )
  })
}
/**
 * The words on the button depend on what is changed, so one pattern stands for all of them. Its
 * anchors keep out "Approve all 2".
 */
const YES = /^(Approve|Change it|Use this version)$/
const NO = /^(Reject|Leave it|Keep mine)$/
const button = (name: string | RegExp) => screen.getByRole('button', { name })
/**
 * `void` drops the boolean that `fireEvent.click` returns, and the async `act` waits for what the
 * click has set off.
 */
const press = (name: string | RegExp) => act(async () => void fireEvent.click(button(name)))

test('a decision is sent once however often it is pressed, and again only after it has failed', async () => {
  api.getChapterToolPreview.mockResolvedValue(CHANGE)
  // Only the first sending fails, so the second call can come from nothing but the repeated press.
  api.respondToAiAssistantApproval.mockRejectedValueOnce(new Error('Gone')).mockResolvedValue({})
  await show(proposal())
  const approve = button(YES)
  // Both clicks happen in one `act` without a pause, so the second comes before the first decision
  // is back.
  await act(async () => {
    approve.click()
    approve.click()
  })
  expect(api.respondToAiAssistantApproval).toHaveBeenCalledTimes(1)
  screen.getByText('Your decision was not saved. Try again.')
  await press(YES)
  expect(api.respondToAiAssistantApproval).toHaveBeenCalledTimes(2)
  expect(button(YES)).toHaveProperty('disabled', true)
})

// Each row names a button and the passages reported for it: approving all reports both texts in
// one call of the listener, refusing reports nothing.
test.each([
  ['one', YES, [['The tide rose.']]],
  ['all', /^Approve .*2/, [['The tide rose.', 'Wren rowed.']]],
  ['none', NO, []],
])('of two changes of chapters the author sees what became of %s', async (_which, answer, expected) => {
  const after = ['The tide rose.', 'Wren rowed.']
  // `DocumentApproval` passes its review on as `prose` only for the kind `chapter`, hence the
  // replaced arguments.
  const items = after.map(() => ({ ...proposal(), argsText: '{"kind":"chapter"}' }))
  // Answers by the place of the requested item, so that each change gets its own text.
  api.getChapterToolPreview.mockImplementation(({ toolInstanceId }: { toolInstanceId: string }) => {
    const index = items.findIndex(({ id }) => id === toolInstanceId)
    return Promise.resolve({ ...CHANGE, before: 'Calm.', after: after[index] })
  })
  api.respondToAiAssistantApproval.mockResolvedValue({})
  const seen: (readonly string[])[] = []
  // What `onApproved` returns is run when the test ends, also when it fails.
  onTestFinished(onApproved((passages) => void seen.push(passages)))
  await show(...items)
  await press(answer)
  expect(seen).toEqual(expected)
})

test('the first text of a chapter is written, and whoever refuses it leaves the chapter empty', async () => {
  api.getChapterToolPreview.mockResolvedValue({ ...CHANGE, before: '' })
  // The empty `preview.before` in the target makes this a first text; the card doesn't take that
  // from the loaded review.
  const target = { title: 'Rain', preview: { before: '', after: CHANGE.after } }
  await show({ ...proposal('replace_document', target), argsText: '{"kind":"chapter","name":"Rain"}' })
  expect(document.body.textContent).toContain('Write Rain')
  button('Leave it empty')
})

test('whoever reads the whole text reads on when the change is decided', async () => {
  // Twenty lines that are the same in both versions give the card something unchanged to fold. The
  // last of them, "Rule 19.", tells later whether it is open.
  const rest = Array.from({ length: 20 }, (_, index) => `\nRule ${index}.`).join('')
  api.getChapterToolPreview.mockResolvedValue({
    ...CHANGE,
    before: CHANGE.before + rest,
    after: CHANGE.after + rest,
  })
  const item = proposal()
  await show(item)
  await press(/unchanged paragraphs?/)
  // The card is taken down and drawn anew as decided, with the same id. The wish to read
  // everything must therefore outlast the component.
  cleanup()
  const interaction = { ...item.interaction, status: 'answered', approved: true } as AssistantInteraction
  await show({ ...item, interaction, state: 'completed', resultPreview: '{"ok":true}' })
  expect((await screen.findByText('Rule 19.')).hidden).toBe(false)
  button('Changes only')
})

// The last three rows hold the same refusal in three shapes, as a code, as an `error` member and
// as bare text, and all must read alike.
test.each([
  [
    'a title that fits several texts',
    { code: 'AMBIGUOUS_NAME', candidates: [{ name: 'Rain', filter: { number: 4, volume: 'Ebb' } }] },
    ['Several things have this name.', 'Rain', '#4 · Ebb'],
  ],
  [
    'a text that has changed',
    { code: 'CONFLICT', content: 'It rained twice.' },
    ['The text has changed since. The assistant reads it again.', 'It rained twice.'],
  ],
  [
    'templates of one title',
    {
      code: 'CHOOSE_TEMPLATE',
      candidates: [
        { name: 'Heist', filter: { createdAt: 1_800_000_000_000 } },
        { name: 'Heist', origin: 'official', filter: { source: 'Emma', language: 'en-US' } },
      ],
    },
    ['Heist · Jan 15, 2027', 'Heist · Emma · English'],
  ],
  [
    'a part that a template doesn’t have',
    { code: 'DOCUMENT_NOT_FOUND', candidates: [{ section: 'Turns', sectionNumber: 2, characters: 90 }] },
    ['Turns · #2'],
  ],
  ['a tool that nobody knows', { code: 'UNKNOWN_TOOL' }, ['doesn’t exist here']],
  ['what an earlier version refused', { error: 'Unknown tool: fly' }, ['doesn’t exist here']],
  ['what a still earlier one refused', 'Error executing tool: Unknown tool: fly', ['doesn’t exist here']],
])('of %s the card says what there is instead', async (_case, refusal, expected) => {
  // A string is passed on as it is; an object becomes a refusal by `ok: false`.
  const resultPreview = typeof refusal === 'string' ? refusal : JSON.stringify({ ok: false, ...refusal })
  await show(call('read_file', { state: 'error', resultPreview }))
  // The explanation stands behind the row, which has to be opened first.
  await act(async () => void fireEvent.click(screen.getByRole('button')))
  for (const text of expected) expect(document.body.textContent).toContain(text)
})

test('what can’t be shown can be rejected only, also where all are approved at once', async () => {
  const [shown, hidden] = [proposal(), proposal()]
  // Only the second change has no review. That blocks its own approval and the one for all, but
  // not the approval of the first.
  api.getChapterToolPreview.mockImplementation(async ({ toolInstanceId }) =>
    toolInstanceId === shown.id ? CHANGE : { status: 'unavailable' },
  )
  await show(shown, hidden)
  expect(button(YES)).toHaveProperty('disabled', false)
  expect(button('Approve all 2')).toHaveProperty('disabled', true)
  await press('2. Writing rules')
  expect(button(YES)).toHaveProperty('disabled', true)
  await press(NO)
  // The first press opens the field for a reason, the second refuses without one.
  await press(NO)
  expect(api.respondToAiAssistantApproval).toHaveBeenCalledWith({
    ...RUN,
    interactionId: hidden.id,
    approved: false,
  })
})

test('what is left of several changes is approved at once when the text of one was deleted', async () => {
  const [first, deleted, last] = [proposal(), proposal(), proposal()]
  // Unlike `unavailable`, `gone` doesn't hold up the others: of three changes two are left, and
  // the button counts only those.
  api.getChapterToolPreview.mockImplementation(async ({ toolInstanceId }) =>
    toolInstanceId === deleted.id ? { status: 'gone' } : CHANGE,
  )
  await show(first, deleted, last)
  await press('2. Writing rules')
  expect(screen.queryByRole('button', { name: YES })).toBeNull()
  await press('Approve all 2')
  const decided = api.respondToAiAssistantApproval.mock.calls.map(([{ interactionId }]) => interactionId)
  expect(decided).toEqual([first.id, last.id])
})

test('what can’t be drawn can still be refused', async () => {
  // React reports what a component throws through `console.error`. Here that is expected, as the
  // change comes without its `things`.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await show(proposal('manage_assets', { change: { action: 'update' } }))
  screen.getByText(/can’t be shown/)
  expect(button(YES)).toHaveProperty('disabled', true)
  await press(NO)
  await press(NO)
  expect(api.respondToAiAssistantApproval).toHaveBeenCalledWith(expect.objectContaining({ approved: false }))
})

// The first string has an escape that JSON doesn't know and breaks off; the second has a bare line
// break inside a value. `JSON.parse` accepts neither, so the title has to come from the target.
test.each([
  String.raw`{"kind":"chapter","name":"The Harbour\'s End","content":"It`,
  '{"kind":"chapter","name":"The\nEnd"}',
])('a slip in the name of a text hides no card: %s', async (argsText) => {
  api.getChapterToolPreview.mockResolvedValue(CHANGE)
  await show({ ...proposal('replace_document', { title: 'The end' }), argsText })
  expect(document.body.textContent).toContain('The end')
  button('Use this version')
})

test('a plan that was read, and a relationship that has ended, stand behind their rows', async () => {
  // The mark `[FULL]` is expected to be read out as "Main scene", ahead of what happens in it.
  const chapters = [
    { chapterTitle: 'Rain', goal: 'She leaves.', beats: ['[FULL] Mei packs'], status: 'pending' },
  ]
  await show(call('read_plan', { resultPreview: JSON.stringify({ chapters }) }))
  fireEvent.click(screen.getAllByRole('button')[0]!)
  expect(document.body.textContent).toMatch(/Rain.*She leaves\..*Main scene: Mei packs/)
  cleanup()
  // The later change has no relation type. The row must take "sister" from the earlier one and
  // chapter 7 from the later.
  const ended = {
    sourceName: 'Mei',
    targetName: 'Wren',
    changes: [
      { action: 'set', relationType: 'sister' },
      { action: 'clear', relationType: null, chapter: { number: 7 } },
    ],
  }
  // Both characters carry the same history. The single match expected below means that it is told
  // once, not once for each.
  const items = ['Mei', 'Wren'].map((name) => ({
    name,
    type: 'character',
    relations: [],
    relationshipHistory: [ended],
  }))
  await show(call('read_assets', { resultPreview: JSON.stringify({ items }) }))
  fireEvent.click(screen.getAllByRole('button')[0]!)
  expect(document.body.textContent!.match(/Mei → Wren.*?sister: ended · Chapter 7/g)).toHaveLength(1)
})

test('a helper that was approved and could not begin says why', async () => {
  const refusal = { ok: false, code: 'HELPER_LIMIT' }
  // The interaction is taken out and put back as approved, while the result says that the helper
  // did not start.
  const { interaction, ...item } = proposal('spawn_subagent', { title: 'Storm' })
  await show({
    ...item,
    state: 'completed',
    resultPreview: JSON.stringify(refusal),
    interaction: { ...interaction, status: 'answered', approved: true } as AssistantInteraction,
  })
  // Name, failure and reason are expected in this order from the very start of the card. That the
  // author had approved is not mentioned, as it would read like success.
  expect(document.body.textContent).toMatch(/^Storm.*did not work.*Too many/)
  expect(document.body.textContent).not.toContain('approved')
})

test('a reason that is too long to be sent waits until it is shorter', async () => {
  api.getChapterToolPreview.mockResolvedValue(CHANGE)
  // A session of its own, so that these words are not offered to proposals in other tests.
  await showIn({ sessionId: 'long', runId: 'r' }, proposal())
  // Four characters 1001 times make 4004, which is more than can be sent.
  act(() => void giveWordsForNo('long', 'No. '.repeat(1001)))
  const send = button('Send it back')
  expect(send).toHaveProperty('disabled', true)
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'No.' } })
  expect(send).toHaveProperty('disabled', false)
})

test('the history of a plotline tells what was promised, until when, what was kept, and where it ended', async () => {
  // The first entry opens a promise in chapter 2 that is due in chapter 9. The second keeps
  // another one in chapter 5 and ends the plotline there, so chapter 5 is expected in two places.
  const items = [
    { chapterOrder: 2, opensPromises: [{ description: 'Who wrote it', dueChapterOrder: 9 }] },
    { chapterOrder: 5, lifecycleAction: 'resolve', paysOffPromises: [{ description: 'Where it was' }] },
  ]
  const plotline = { name: 'The letter', lifecycleStatus: 'resolved' }
  const result = { kind: 'plotline_timeline', plotline, items, total: 2 }
  await show(call('list_plotlines', { resultPreview: JSON.stringify(result) }))
  await press(/The letter/)
  const told = document.body.textContent
  for (const fact of [/Who wrote it.*Chapter 2.*9/, /Where it was.*Chapter 5/, /Chapter 5 · Resolved/])
    expect(told).toMatch(fact)
})

test('an update of the story record that changes nothing says so', async () => {
  // The review is ready though both sides are empty, so the card has to say that nothing changes
  // instead of showing an empty space.
  api.getChapterToolPreview.mockResolvedValue({ ...CHANGE, before: '', after: '' })
  await show(proposal('sync_chapter_story', { title: 'Rain' }))
  screen.getByText('Nothing in the record changes.')
})

test('new references of a skill stand under their names, also when there is only one', async () => {
  // The skill itself has no changed fields, which leaves one thing with content. Its name must be
  // shown even so.
  const ink = { kind: 'skill-reference', name: 'ink', fields: [{ field: 'body', after: 'Blue.' }] }
  const things = [{ kind: 'skill', name: 'Letters', fields: [] }, ink]
  await show(proposal('manage_skill', { change: { action: 'update', things } }))
  for (const text of ['ink', 'Skill reference', 'Blue.']) screen.getByText(text)
})

test('a deletion is never among what is approved at once', async () => {
  // The deletion stands between two creations. The button is to count 2 of the 3, and the order of
  // the others must hold.
  const [wren, hobb, mei] = ['Wren', 'Hobb', 'Mei'].map((name) => {
    const change = {
      action: name === 'Hobb' ? 'delete' : 'create',
      things: [{ kind: 'character', name, fields: [] }],
    }
    return proposal('manage_assets', { title: name, change })
  })
  await show(wren!, hobb!, mei!)
  await press('Approve all 2')
  const approved = api.respondToAiAssistantApproval.mock.calls.map(([{ interactionId }]) => interactionId)
  expect(approved).toEqual([wren!.id, mei!.id])
})

test('a found plotline can join what is there by now, and begins in no chapter that is gone', async () => {
  const found = {
    suggestedName: 'The mailbag',
    entrySummary: 'Somebody opens it.',
    sourceChapterTitle: 'Rain',
  }
  const proposals = [{ id: 'found', ...found, sourceChapterOrderIndex: 1 }]
  api.listPlotlineProposals.mockResolvedValue(proposals)
  // Holds for the first reading only; what is set further down answers the later ones.
  api.listPlotlines.mockResolvedValueOnce([{ id: 'debt', name: 'The debt' }])
  api.attachPlotlineProposal.mockRejectedValue(new Error('Gone'))
  const result = { status: 'pending_author', projectId: 'novel', title: 'The mailbag', items: proposals }
  await show(call('manage_plotlines', { resultPreview: JSON.stringify(result) }))
  await press('Add to a plotline')
  // Between opening the choice and pressing it, the plotline is replaced by another and the source
  // chapter disappears. Joining then fails, and the card has to show the lists as they are now.
  api.listPlotlines.mockResolvedValue([{ id: 'storm', name: 'The storm' }])
  api.listPlotlineProposals.mockResolvedValue([{ ...proposals[0], sourceChapterOrderIndex: null }])
  await press('The debt')
  screen.getByText('Your decision was not saved. Try again.')
  expect(button('The storm')).toHaveProperty('disabled', true)
  expect(screen.queryByText('The debt')).toBeNull()
  await press('Cancel')
  // Joining and making a plotline both need a chapter to begin in, and there is none any longer.
  // Discarding needs none and stays possible.
  expect(button('Make it a plotline')).toHaveProperty('disabled', true)
  expect(button('Discard')).toHaveProperty('disabled', false)
})

test('only what may be allowed for good offers it', async () => {
  const things = [
    { kind: 'chapter', name: 'III. Homeward', fields: [{ field: 'words', before: '0', after: '3000' }] },
  ]
  const change = { action: 'update', things }
  await show(
    proposal('manage_outline_nodes', { title: 'III. Homeward', capability: 'outline.write', change }),
  )
  screen.getByText('3000')
  await press('Always allow in all conversations')
  expect(api.respondToAiAssistantApproval).toHaveBeenCalledWith(
    expect.objectContaining({ approved: true, alwaysAllow: true }),
  )
  cleanup()
  // The same change without a `capability` in its target, so there is nothing that could be
  // allowed for good.
  await show(proposal('manage_outline_nodes', { change }))
  expect(screen.queryByRole('button', { name: /Always allow/ })).toBeNull()
})

// In a single question the typed words replace Hobb. Where several answers can hold, both are
// sent, the choice first.
test.each([
  { variant: 'single', sent: ['Neither'], kept: false },
  { variant: 'multiple', sent: ['Hobb', 'Neither'], kept: true },
] as const)('own words beside a $variant choice', async ({ variant, sent, kept }) => {
  api.respondToAiAssistantAsk.mockRejectedValueOnce(new Error('Gone'))
  await show(question(variant))
  const hobb = screen.getByLabelText('Hobb')
  const own = screen.getByRole('textbox')
  fireEvent.click(hobb)
  // On its way to the button the keyboard leads through the text.
  fireEvent.focus(own)
  // Focus alone leaves the choice as it is; only the typing below may take it away.
  expect(hobb).toHaveProperty('checked', true)
  fireEvent.change(own, { target: { value: ' Neither ' } })
  expect(hobb).toHaveProperty('checked', kept)
  await press('Answer')
  expect(api.respondToAiAssistantAsk).toHaveBeenCalledWith(
    expect.objectContaining({ answers: [{ question: 'Who?', answers: sent }] }),
  )
  screen.getByText('Your answer was not saved. Try again.')
  // Sent as "Neither" but kept with its spaces: the draft holds what was typed, and `answersOf`
  // trims only what is sent.
  expect(screen.getByRole('textbox')).toHaveProperty('value', ' Neither ')
})

test('an answer stands for no other question, although its words are the same', async () => {
  api.respondToAiAssistantAsk.mockResolvedValue({ outcome: 'recorded_waiting', pendingInteractions: 1 })
  const ask = (...labels: string[]): ToolItem => {
    const item = question('single')
    const options = labels.map((label) => ({ label }))
    const questions = [{ question: 'Its name?', options, variant: 'single' }]
    return { ...item, interaction: { ...item.interaction, questions } as AssistantInteraction }
  }
  // The wording is the same but the labels differ, and so do the draft keys. With a key of the
  // wording alone, the second question would take over "Hobb" as given and be passed over.
  const items = [ask('Wren', 'Hobb'), ask('The Gull', 'The Tern')]
  // Drawn directly, because `show` would put several items into an `ApprovalGroup`.
  await act(async () => {
    render(
      <RunContext value={RUN}>
        <AskQuestionGroup items={items} />
      </RunContext>,
    )
  })
  fireEvent.click(screen.getByLabelText('Hobb'))
  await press('Answer')
  screen.getByLabelText('The Gull')
  expect(button('Answer')).toHaveProperty('disabled', true)
})

test('what was said against a change is there when it is proposed again after an interruption, and not once it was heard', async () => {
  api.getChapterToolPreview.mockResolvedValue(CHANGE)
  api.respondToAiAssistantApproval.mockResolvedValue({})
  const reason = () => screen.getByRole<HTMLTextAreaElement>('textbox')
  // Each round is a new proposal with a new id, as after an interruption. The press on the
  // refusing button opens the field for the reason.
  const proposeIn = async (runId: string) => {
    cleanup()
    await showIn({ ...RUN, runId }, proposal())
    await press(NO)
  }
  await proposeIn('r')
  await act(async () => void fireEvent.change(reason(), { target: { value: 'Bold, please' } }))
  // Nothing was sent in run `r`. The new id has no reason of its own, so the latest words from
  // another run are offered.
  await proposeIn('later')
  expect(reason().value).toBe('Bold, please')
  await press('Send it back')
  // Deciding in the run `later` also ended the words of run `r`, since `isOffered` covers the
  // reasons of all other runs.
  await proposeIn('last')
  expect(reason().value).toBe('')
})

test.each<[string, (string | RegExp)[], string[]]>([
  ['refused for it', ['Send it back'], []],
  ['refused without it', [NO], ['Then the storm']],
  ['approved after all', ['Back', YES], ['Then the storm']],
])('what the author has said in the message field to a change that is %s', async (_, buttons, left) => {
  api.getChapterToolPreview.mockResolvedValue(CHANGE)
  api.respondToAiAssistantApproval.mockResolvedValue({})
  // The first button differs in each row, so each row has its own session and finds no words left
  // by another.
  const run = { sessionId: `said ${buttons[0]}`, runId: 'r' }
  await showIn(run, proposal())
  // These words come from the message field, not from the card, so they are owed back to it unless
  // the assistant hears them.
  act(() => void giveWordsForNo(run.sessionId, 'Then the storm'))
  for (const name of buttons) await press(name)
  // Words that were sent as the reason are gone; otherwise `endReason` puts them back as a text
  // for the next message.
  expect(readUnsent(run.sessionId)).toEqual(left.map((text) => ({ kind: 'text', text })))
})

test('of long words about a book the author reads in their own language that they are not kept', async () => {
  const answered = (item: ToolItem, given: object) =>
    ({ ...item, interaction: { ...item.interaction, status: 'answered', ...given } }) as ToolItem
  const kept = 'A long text for the research stood here. It is stored nowhere.'
  await show(answered(proposal(), { approved: false, reason: RECEIVED_NOTICE }))
  screen.getByText(kept)
  await show(answered(question('single'), { answers: [{ question: 'Who?', answers: [RECEIVED_NOTICE] }] }))
  await press(/Answered/)
  // One stands in the refused card, which is still drawn, and two in the answered question: in its
  // label and in the opened list.
  expect(screen.getAllByText(kept)).toHaveLength(3)
  expect(document.body.textContent).not.toContain(RECEIVED_NOTICE)
})

test('an answer that comes after the end of its run is there when the same is asked again', async () => {
  // The call succeeds, but its outcome says that the run was over. That must not count as arrival,
  // or the draft would be dropped.
  api.respondToAiAssistantAsk.mockResolvedValue({ outcome: 'run_terminal', runStatus: 'cancelled' })
  const written = () => (screen.getByRole('textbox') as HTMLTextAreaElement).value
  await show(question('single'))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Neither of them' } })
  await press('Answer')
  cleanup()
  // Another item with another id, yet the same wording and options, and so the same draft.
  await show(question('single'))
  expect(written()).toBe('Neither of them')
  cleanup()
  // Its conversation was deleted.
  forgetUnsent(RUN.sessionId)
  await show(question('single'))
  expect(written()).toBe('')
})

// Raw messages, paths, ids and unknown codes may stand in a result, but a card must not draw them,
// whether the call has failed or completed.
test.each([
  ['a message with a path', 'ENOENT: /home/mei/novels/a.txt', 'error'],
  ['a result that was cut in the middle', '{"items":[{"id":"secr', 'completed'],
  ['a code that nobody knows', '{"ok":false,"code":"EPERM","message":"/home/mei"}', 'completed'],
] as const)('%s never reaches the author', async (_what, resultPreview, state) => {
  for (const toolName of [
    'read_document',
    'find_documents',
    'list_projects',
    'read_skill',
    'edit_document',
  ]) {
    await show(call(toolName, { resultPreview, state }))
    // The text could stand behind a row, so all rows are opened. `queryAllByRole` also allows for
    // cards without any, where `getAllByRole` would throw.
    for (const row of screen.queryAllByRole('button')) fireEvent.click(row)
    expect(document.body.textContent).not.toMatch(/mei|secr|EPERM|ENOENT/)
    cleanup()
  }
})

test.each([
  ['{"status":"not_found","message":"/home/mei"}', 'It was not found.'],
  ['{"status":"chapter_ambiguous","numbers":[1,3]}', 'Several things have this name.'],
  ['{"status":"error","message":"/home/mei"}', 'It did not work.'],
])('a file that answers %s says why it was not read', async (resultPreview, expected) => {
  // The call itself stays `completed`; only the `status` inside its result tells that no file was
  // read.
  await show(call('read_file', { resultPreview }))
  await act(async () => void fireEvent.click(screen.getByRole('button')))
  screen.getByText(expected)
})

// A keyword goes before what was found: the row says "ferry", not "Mei". For a part of a text the
// range runs from `offset` to `nextOffset`, here 6,000 to 12,000 of 18,000 characters.
test.each([
  ['read_assets', {}, { items: [{ name: 'Mei' }, { name: 'Wren' }] }, /· Mei, Wren/],
  ['list_assets', { keyword: 'ferry' }, { items: [{ name: 'Mei' }] }, /· ferry/],
  ['list_plotlines', {}, { items: [{ name: 'The letter' }] }, /· The letter/],
  [
    'read_document',
    { kind: 'chapter', name: 'Rain' },
    { content: 'It rained.', offset: 6000, totalChars: 18_000, nextOffset: 12_000 },
    /Read Rain.*6,000–12,000 \/ 18,000/,
  ],
  [
    'read_skill',
    { names: ['salt'] },
    { items: [{ id: 's', name: 'Salt', missingReference: 'page' }] },
    /· Salt.*no reference “page”/,
  ],
])('the row of %s says what was looked up', async (toolName, args, result, expected) => {
  // The button is looked up by its accessible name, so the words must stand in the closed row
  // itself and not behind it.
  await show(call(toolName, { argsText: JSON.stringify(args), resultPreview: JSON.stringify(result) }))
  screen.getByRole('button', { name: expected })
})
