/*
 * Pins how a model's raw answer becomes a title and which first messages get a fixed one.
 */
import { expect, test } from 'vitest'
import { classifyTrivialAssistantSessionTitle, cleanGeneratedTitle } from './clean.ts'

test('a title is one plain line, whatever a model has put around it', () => {
  for (const [answer, title] of [
    ['《长夜》与《城墙》', '《长夜》与《城墙》'],
    ['《长夜》', '长夜'],
    ['**"The tide, again"**\nIt names the topic.', 'The tide, again'],
    ['Okay, a title.</think>\n\n# Odile leaves.', 'Odile leaves'],
    ['"Rain" and "Wind"', '"Rain" and "Wind"'],
    ['`', ''],
    [`${'潮'.repeat(50)}`, '潮'.repeat(40)],
  ])
    expect(cleanGeneratedTitle(answer!)).toBe(title)
})

test('a greeting needs no model', () => {
  // Marks and spaces go before the comparison, which takes the whole text: "helloworld" is no
  // greeting, so it gives null.
  const titles = ['Hello!!!', ' hi 👋', '你好！', 'hello world'].map(classifyTrivialAssistantSessionTitle)
  expect(titles).toEqual(['Greeting', 'Greeting', '打招呼', null])
})
