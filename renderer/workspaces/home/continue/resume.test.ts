import { expect, test } from 'vitest'
import { lastLinesOf } from './last-lines.ts'
import { resolveHomeResume } from './resume.ts'

const tide = { id: 'tide', title: 'Tide', updatedAt: 10, wordCount: 900 }
const ebb = { id: 'ebb', title: 'Ebb', updatedAt: 20, wordCount: 0 }
const harbour = { id: 'harbour', title: 'Harbour', updatedAt: 30, wordCount: 0 }
const cursor = (chapterId: string) => ({ chapterId, paragraphIndex: 0, updatedAt: 1 })

test.each([
  ['the remembered chapter, at its paragraph', 'tide', cursor('tide'), ['tide', 0]],
  ['not at the paragraph of another chapter', 'tide', cursor('harbour'), ['tide', null]],
  ['the latest chapter when the remembered one is gone', 'lost', cursor('lost'), ['harbour', null]],
  ['the first one without text before any was opened', null, null, ['ebb', null]],
])('writing goes on in %s', (_, lastOpenChapterId, lastCursorPosition, expected) => {
  const target = resolveHomeResume([tide, ebb, harbour], { lastOpenChapterId, lastCursorPosition })
  expect([target?.chapterId, target?.paragraphIndex]).toEqual(expected)
})

test('the card quotes the lines before the place where the author stopped', () => {
  const block = (...texts: string[]) => ({ type: 'paragraph', children: texts.map((text) => ({ text })) })
  const children = [block('First.'), block('Sec', 'ond.'), block(), block('Third.'), block('Last.')]
  const content = JSON.stringify({ root: { children } })
  expect(lastLinesOf(content, 3)).toEqual(['Second.', 'Third.'])
  expect(lastLinesOf(content, 0)).toEqual(['First.'])
  expect(lastLinesOf(content, null)).toEqual(['Third.', 'Last.'])
})
