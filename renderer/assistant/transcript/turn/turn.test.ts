/*
 * Checks how the items of a turn become the rows of a transcript, and which activity is named
 * while a run goes on. Short names are turned into items by one helper; the grouping tests compare
 * the keys that groupTurnItems and withLiveRecord give their groups. The last table hands items
 * straight to deriveAssistantActivity, with flags that override an active run.
 */
import { expect, test } from 'vitest'
import type { AssistantTurnItem, ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { deriveAssistantActivity } from './activity.ts'
import { withLiveRecord } from './assistant-turn.tsx'
import { groupTurnItems } from './group-turn-items.ts'

/** Items by their first letters, one second after the other, each of which took half a second. */
function items(...names: string[]): AssistantTurnItem[] {
  return names.map((name, index) => {
    // The third item, for example, has index 2: sequence 3, from 2000 to 2500 ms. The gaps of half
    // a second let a test tell the end of one item from the start of the next.
    const base = { id: name, sequence: index + 1, startedAt: index * 1000, endedAt: index * 1000 + 500 }
    // What follows the colon is the text, or for a question its status: 'question1:open' is
    // pending, and one without a colon counts as answered. The full name stays the id, so digits
    // keep items of one kind apart.
    const [kind, text = 'words'] = name.split(':')
    if (kind?.startsWith('text')) return { ...base, kind: 'text', text, phase: 'final' }
    if (kind?.startsWith('thought')) return { ...base, kind: 'reasoning', text }
    // The tool's name is what sets a change apart here; calls and questions share 'ask', and only
    // questions get an interaction below.
    const toolName = kind?.startsWith('change') ? 'sync_chapter_story' : 'ask'
    const call = { toolCallId: name, toolName, state: 'completed', argsText: '', resultPreview: null }
    const asks = kind?.startsWith('question')
    const interaction = {
      kind: 'ask' as const,
      questions: [],
      status: text === 'open' ? 'pending' : 'answered',
    }
    return { ...base, kind: 'tool', ...call, ...(asks && { interaction }) } as ToolItem
  })
}

// Each row gives a title, the names of the items and the expected groups. A single item is written
// as its key, a record or a group of questions as its key, a colon and the ids inside it.
test.each<[string, string[], string[]]>([
  ['steps before a text are folded', ['thought', 'call', 'text'], ['record-start: thought call', 'text']],
  ['steps after it, too', ['text', 'call'], ['text', 'record-after-text: call']],
  ['empty thoughts and texts show nothing', ['thought: …', 'text: ', 'text'], ['text']],
  [
    'a change of the novel is never folded away, even if nobody was asked',
    ['call1', 'change', 'call2'],
    ['record-start: call1', 'change', 'record-after-change: call2'],
  ],
  [
    'open questions are answered together',
    ['question1:open', 'question2:answered'],
    ['ask-group-question1:open: question1:open question2:answered'],
  ],
  [
    'answered ones stand alone',
    ['question1:answered', 'question2:answered'],
    ['question1:answered', 'question2:answered'],
  ],
  [
    'a call between two questions parts them',
    ['question1:open', 'call', 'question2:open'],
    ['question1:open', 'record-after-question1:open: call', 'question2:open'],
  ],
])('%s', (_name, names, expected) => {
  const groups = groupTurnItems(items(...names)).map((group) =>
    group.kind === 'item' ? group.key : `${group.key}: ${group.items.map(({ id }) => id).join(' ')}`,
  )
  expect(groups).toEqual(expected)
})

test('a record takes the time between what stands around it', () => {
  // text1 ends at 500 and text2 starts at 3000, so the record spans 500 to 3000, although its own
  // items only run from 1000 to 2500.
  const [, record] = groupTurnItems(items('text1', 'call', 'thought', 'text2'))
  expect(record).toMatchObject({ startedAt: 500, endedAt: 3000 })
})

test.each<[string, string[], string[]]>([
  ['while it answers, a line below says so', ['text'], ['text', 'record-after-text']],
  ['before anything is there, too', [], ['record-start']],
  ['a record at the end is that line', ['text', 'call'], ['text', 'record-after-text']],
])('%s', (_name, names, expected) => {
  // Only a record at the very end serves as the live line. After a text, or with no groups, an
  // empty one is added, keyed by what it follows.
  const groups = withLiveRecord(groupTurnItems(items(...names)), { isWorking: true, startedAt: 1 })
  expect(groups.map(({ key }) => key)).toEqual(expected)
})

test('an answer without a word still says how long it took', () => {
  // No longer working and without any group, the record must still be there, with both times taken
  // from the run.
  const groups = withLiveRecord([], { isWorking: false, startedAt: 1, endedAt: 9 })
  expect(groups).toMatchObject([{ key: 'record-start', startedAt: 1, endedAt: 9 }])
})

const [thought, call, text, question] = items('thought', 'call', 'text', 'question:open')
/**
 * The helper ends every item, so thoughts under way need their end taken away again.
 */
const thinking = { ...thought, endedAt: undefined } as AssistantTurnItem
const running = { ...call, toolName: 'read_plan', state: 'running' } as AssistantTurnItem
// Rows with several signals fix which one wins: an open question over a network wait, a network
// wait over a running tool, thinking over a running tool. A text that is final no longer counts as
// answering, hence 'processing'.
test.each<[string, AssistantTurnItem[], object, string | undefined]>([
  ['nothing, when the run has ended', [running], { active: false }, undefined],
  ['a question comes before everything', [question!, thinking], { networkWaiting: true }, 'ask'],
  ['a server that is away before the tool', [running], { networkWaiting: true, retrying: true }, 'network'],
  ['thinking', [running, thinking], {}, 'thinking'],
  ['answering', [{ ...text, phase: 'provisional' } as AssistantTurnItem], {}, 'generating'],
  ['a tool at work', [running], {}, 'tool'],
  [
    'waiting for others',
    [{ ...running, toolName: 'wait_for_subagents' } as AssistantTurnItem],
    {},
    'subagents',
  ],
  ['between two steps', [text!], {}, 'processing'],
  ['at the very start', [], {}, 'processing'],
])('what it does now: %s', (_name, known, state, kind) => {
  // The row's state is spread last, so that { active: false } can override the default. With no
  // activity at all, the kind is undefined, which the first row expects.
  expect(deriveAssistantActivity({ items: known, active: true, ...state })?.kind).toBe(kind)
})
