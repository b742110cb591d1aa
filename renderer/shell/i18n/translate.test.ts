/*
 * Checks which language a page starts in, where a lookup falls back, how a noun follows its
 * number, and that a page ignores another window's choice. Storage is cleared before each test,
 * but the page language in translate.ts is module state and carries over.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getLanguage } from './languages.ts'
import { interpolate, setLanguage, translate } from './translate.ts'
import { useTranslation } from './use-translation.ts'

const STORED = 'quillVane_language'
beforeEach(() => localStorage.clear())
afterEach(() => vi.restoreAllMocks())

// Only the first language that is not empty counts: pt-BR before ja gives English, not Japanese.
test.each([
  [['zh-Hant-TW'], 'zh-CN'],
  [['pt-BR', 'ja'], 'en-US'],
  [['', 'vi'], 'vi-VN'],
  [[], 'en-US'],
])('a system that speaks %j starts in %s, and stays there', (languages, expected) => {
  vi.spyOn(navigator, 'language', 'get').mockReturnValue(languages[0] ?? '')
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(languages)
  localStorage.setItem(STORED, 'en-GB')
  expect(getLanguage()).toBe(expected)
  expect(localStorage.getItem(STORED)).toBe(expected)
})

test('a text that is nowhere shows its key, and a placeholder without a value stays', () => {
  // No test here loads Thai, so the lookup ends at the Chinese text.
  expect(translate('common.close', undefined, 'th-TH')).toBe('关闭')
  expect(translate('common.unheardOf')).toBe('common.unheardOf')
  expect(interpolate('{count} {unit}', { count: 3 })).toBe('3 {unit}')
})

test.each([
  [1, '1 chapter'],
  [2, '2 chapters'],
  [0, '0 chapters'],
  [1600, '1,600 chapters'],
  ['1,001', '1,001 chapters'],
])('a noun goes with its number: %s', (count, expected) => {
  // The text "1,001" becomes NaN as a number, which selects the plural.
  const text = '{count} {count|chapter|chapters}'
  expect(interpolate(text, { count }, 'en-US')).toBe(expected)
})

test('a page keeps its language until it is told, whatever another window has chosen', async () => {
  await setLanguage('en-US')
  const { result, rerender } = renderHook(() => useTranslation().t('common.close'))
  // Writing storage directly sends no language-change event.
  localStorage.setItem(STORED, 'ja-JP')
  rerender()
  expect([result.current, translate('common.close')]).toEqual(['Close', 'Close'])
})
