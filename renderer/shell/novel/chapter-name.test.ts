/*
 * Checks that the number is put before a title only where the title does not bring its own, even
 * if that differs from the chapter's position, and that a blank title leaves the number alone.
 */
import { expect, test } from 'vitest'
import { loadLanguage, translate } from '../i18n/translate.ts'
import { chapterName } from './chapter-name.ts'

test.each([
  ['en-US', 12, 'The Bell', 'Chapter 12 · The Bell'],
  ['en-US', 1500, 'Chapter 1500: The Bell', 'Chapter 1500: The Bell'],
  ['en-US', 4, 'Chapter Three', 'Chapter Three'],
  ['en-US', 5, ' ', 'Chapter 5'],
  ['zh-CN', 12, '灯塔', '第 12 章 · 灯塔'],
  ['zh-CN', 13, '第十二章 灯塔', '第十二章 灯塔'],
] as const)('in %s chapter %i, “%s”, is called “%s”', async (language, orderIndex, title, name) => {
  await loadLanguage(language)
  expect(chapterName({ orderIndex, title }, (key, values) => translate(key, values, language))).toBe(name)
})
