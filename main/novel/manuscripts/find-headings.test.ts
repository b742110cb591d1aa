import { expect, test } from 'vitest'
import type { ProjectLanguage } from '../../../shared/novel/index.ts'
import { docxOf } from './archive-of.ts'
import { parseDocxManuscript, parseReferenceDocument, splitManuscriptText } from './index.ts'

const LONG: Partial<Record<ProjectLanguage, string>> = {
  'en-US': 'The tide went out, and the ferry came in. '.repeat(15).trim(),
  'zh-CN': '潮水退了，渡船靠岸。'.repeat(60),
}

test.each<[string, ProjectLanguage, string[]]>([
  ['marks of serial platforms', 'zh-CN', ['☆、第一章', '☆、第二章 灯塔', '☆、第三章']],
  ['the name of the text in front', 'zh-CN', ['第一卷', '正文 第一章', '正文 第二章 灯塔']],
  ['old Chinese numbers', 'zh-CN', ['第一回 潮水退去', '第二回 渡船靠岸', '番外一']],
  ['marks here and there', 'zh-CN', ['第一章', '☆、第二章 灯塔', '第三章', '番外一 多年以后']],
  ['numbers alone', 'en-US', ['1', '2', '3']],
  ['Roman numbers alone, and parts', 'en-US', ['PART ONE', 'I', 'II.', 'PART TWO', 'I', 'II.']],
  ['words alone', 'en-US', ['One', 'Two', 'Three']],
  ['letters for chapters', 'en-US', ['LETTER I. Anna to her mother', 'LETTER II', 'LETTER III']],
  ['a word of their own', 'en-US', ['Day 1', 'Day 2: The Pier', 'Day 3', 'Epilogue']],
  ['another word in Chinese', 'zh-CN', ['第一幕 渡船', '第二幕', '第三幕']],
  ['numbers between signs', 'zh-CN', ['（一）', '（二）', '（三）']],
  ['numbers as files have them', 'zh-CN', ['001 渡船', '002 灯塔', '003 海']],
  ['numbers in Russian', 'en-US', ['Глава 1. Паром', 'Глава 2. Маяк...', 'Глава 3. Море']],
  ['numbers and titles', 'en-US', ['1. The Ferry', '2. The Lamp', '3. The Sea']],
])('a novel whose chapters have %s is divided, from text and from Word', async (_what, language, titles) => {
  const isPart = (title: string) => /^(?:PART|第一卷)/.test(title)
  const paragraphs = titles.flatMap((title) => (isPart(title) ? [title] : [title, LONG[language]!]))
  const text = splitManuscriptText(paragraphs.join('\n\n'), language)
  expect(text.map(({ title }) => title)).toEqual(titles)
  const word = docxOf(paragraphs.map((line) => `<w:p><w:r><w:t>${line}</w:t></w:r></w:p>`).join(''))
  expect(parseDocxManuscript(word, language).map(({ title }) => title)).toEqual(titles)
  // Of a book that is brought to be read, nobody says the language.
  const files = { 'a.txt': Buffer.from(paragraphs.join('\n\n')), 'a.docx': word }
  for (const [name, bytes] of Object.entries(files)) {
    const { chapters } = await parseReferenceDocument({ name, bytes })
    const found = chapters.map(({ title }) => title.split(' · ').at(-1))
    expect(found).toEqual(titles.filter((title) => !isPart(title)))
  }
})

test.each([
  [
    'which part they are in, where each begins with the first',
    ['PART ONE', '1', '2', 'PART TWO', '1', '2', 'Epilogue'],
    ['PART ONE · 1', 'PART ONE · 2', 'PART TWO · 1', 'PART TWO · 2', 'Epilogue'],
  ],
  [
    'nothing of the book’s own name',
    ['PART ONE', 'Chapter 1', 'Chapter 2', 'Chapter 1', 'Chapter 2'],
    ['Chapter 1', 'Chapter 2', 'Chapter 1', 'Chapter 2'],
  ],
  [
    'nothing of it where one is counted twice',
    ['PART ONE', 'Chapter 1', 'Chapter 2', 'PART TWO', 'Chapter 3', 'Chapter 3'],
    ['Chapter 1', 'Chapter 2', 'Chapter 3', 'Chapter 3'],
  ],
])('the chapters of a book say %s', async (_what, lines, titles) => {
  const text = lines
    .map((line) => (line.startsWith('PART') ? line : `${line}\n${LONG['en-US']}`))
    .join('\n\n')
  const { chapters } = await parseReferenceDocument({ name: 'a.txt', bytes: Buffer.from(text) })
  expect(chapters.map(({ title }) => title)).toEqual(titles)
})

const long = LONG['en-US']!

test.each([
  ['numbers on its pages', `${long} And then\n1\nshe saw ${long} and\n2\nheard ${long}`],
  ['a list', `${long}\n1. Milk\n2. Eggs\n3. Salt\n${long}\n${long}`],
  ['somebody who counts', `${long}\nOne.\nShe breathed.\nTwo.\nShe ran.\nThree.\n${long}`],
  [
    'signatures between its paragraphs',
    `${`${long}\n\n`.repeat(20)}Anna\n\n${`${long}\n\n`.repeat(20)}Ben\n\n${long}`,
  ],
  ['a few short scenes', '1\nRain.\n2\nWind.\n3\nSea.'],
])('a manuscript without chapters stays whole, for all that it has %s', (_what, text) => {
  expect(splitManuscriptText(text, 'en-US')).toHaveLength(1)
})

test('a table of contents does not take the numbers from the chapters', () => {
  const numbers = ['I', 'II', 'III']
  const text = ['Contents', ...numbers, ...numbers.flatMap((number) => [number, long])].join('\n')
  const found = splitManuscriptText(text, 'en-US').filter(({ body }) => body === long)
  expect(found.map(({ title }) => title)).toEqual(numbers)
})
