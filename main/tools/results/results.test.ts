/*
 * Checks how a shortened tool result is read further. The first test lets a scripted model follow
 * the sourceRef that it was given, by search and by offset, and the second tries JSON pointers
 * directly on a small object.
 */
import { afterEach, expect, test } from 'vitest'
import { z } from 'zod'
import type { ChatMessage } from '../../../backend/models/script.ts'
import { defineTool, registerTools } from '../index.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'
import { toolResultPathText } from './tools.ts'

let talk: ScriptedConversation | undefined
afterEach(() => talk?.end())

test('what was too long for one look is read on and searched, without what was never meant for the model', async () => {
  // The first "Odile" stands at 2000 × 19 = 38,000, the second at 38,000 + 13 + 4,000 = 42,013.
  const body = `${'The tide goes out. '.repeat(2000)}Odile waits. ${'It rains. '.repeat(400)}Odile leaves.`
  const overview = defineTool({
    description: 'Looks.',
    input: z.strictObject({}),
    // The id is left out of modelView, so a search for "secret" must find nothing.
    run: () => ({ id: 'secret', body, modelView: { body } }),
  })
  registerTools(async () => ({ get_writing_overview: () => overview }))
  talk = await ScriptedConversation.start()
  const read = (messages: readonly ChatMessage[], args: object) => {
    // The result is JSON within JSON, so its quotes are escaped; dropping the backslashes lets one
    // plain pattern match.
    const [, sourceRef] = /"sourceRef":"([^"]+)"/.exec(
      JSON.stringify(messages.map(({ content }) => content)).replaceAll('\\', ''),
    )!
    return { calls: [{ name: 'read_tool_result', args: { sourceRef, ...args } }] }
  }
  await talk.send(
    'Go',
    { calls: [{ name: 'get_writing_overview', args: {} }] },
    (messages) => read(messages, { path: '/body', query: 'Odile' }),
    (messages) => read(messages, { path: '/body', offset: body.length - 13 }),
    (messages) => read(messages, { query: 'secret' }),
    { calls: [{ name: 'read_tool_result', args: { sourceRef: 'tool-result:v1:none' } }] },
    { text: ['Both.'] },
  )
  expect(await talk.settled()).toBe('completed')
  const [, found, end, hidden, none] = talk.toolAnswers()
  expect(JSON.parse(found!)).toMatchObject({
    matches: [{ offset: 38_000 }, { offset: 42_013 }],
    hasMore: false,
  })
  expect(JSON.parse(end!)).toMatchObject({ text: 'Odile leaves.', nextOffset: null })
  expect(JSON.parse(hidden!)).toMatchObject({ matches: [] })
  expect(none).toContain('tool_result_unavailable')
})

test('a pointer names one member of a result', () => {
  const result = { 'a/b': ['x', { '~': 1 }], none: null }
  for (const [path, text] of [
    ['', JSON.stringify(result)],
    ['/a~1b/0', 'x'],
    ['/a~1b/1/~0', '1'],
    ['/none', 'null'],
  ])
    expect(toolResultPathText(result, path!)).toBe(text)
  // In turn: no leading slash, two bad escapes, an index past the end, an inherited name, and a
  // step into null.
  for (const path of ['a', '/a~2b', '/a~', '/a~1b/2', '/toString', '/none/x'])
    expect(() => toolResultPathText(result, path)).toThrow('nothing at')
})
