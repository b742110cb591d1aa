/*
 * Checks the path of a kit text from locale tag to finished string, and the React providers that
 * supply the locale. The lookup tests call the functions directly, partly with the real catalogues
 * and partly with small ones made up on the spot. The provider tests render hooks with and without
 * a surrounding provider, to pin both the defaults and the one hook that refuses to work alone.
 */
import { render, renderHook } from '@testing-library/react'
import type { ReactNode } from 'react'
import { expect, test } from 'vitest'
import { provokedWarnings } from '../../test-setup.ts'
import { componentMessages } from './catalogues/index.ts'
import { UiEnvironment, useModalDialogs, useOverlayContainer, useTranslation } from './environment.tsx'
import { EN_CATALOG, getFormatter, getLocaleDirection, getResolve, resolveLocaleChain } from './lookup.ts'
import { ComponentLocaleProvider, useLocale, useTranslator } from './provider.tsx'

// Parsing corrects the case of a tag and `baseName` drops its extension, so `u-co-phonebk` is
// never tried. A tag that cannot be parsed is split as it stands, and without a hyphen it remains
// one entry.
test.each([
  ['zh-hant-tw', ['zh-Hant-TW', 'zh-Hant', 'zh']],
  ['de-DE-u-co-phonebk', ['de-DE', 'de']],
  ['en', ['en']],
  ['not a tag', ['not a tag']],
])('the locale %s is looked up as %j', (locale, chain) => {
  expect(resolveLocaleChain(locale)).toEqual(chain)
})

// `th` and `zh-Hans-CN` end in English because shortening them never yields `th-TH` or `zh-CN`,
// the keys of the catalogues.
test.each([
  ['th-TH', '@velmor.spinner.loading', undefined, 'กำลังโหลด'],
  ['th-TH', '@velmor.textInput.clearLabel', undefined, 'ล้าง {label}'],
  ['th-TH', '@velmor.textInput.clearLabel', { label: 'ชื่อ' }, 'ล้าง ชื่อ'],
  ['th', '@velmor.spinner.loading', undefined, 'Loading'],
  ['zh-Hans-CN', '@velmor.spinner.loading', undefined, 'Loading'],
  ['zh-CN', '@velmor.nothing', undefined, '@velmor.nothing'],
  ['not a tag', '@velmor.token.remove', { label: 'sea' }, 'Remove sea'],
])('in %s the text of %s with %j is %s', (locale, id, values, text) => {
  expect(getResolve(locale, componentMessages)(id, values)).toBe(text)
  // An id that comes back as its own text is the missing one. `warnOnce` remembers it, so a second
  // row with the same missing id would hear no warning.
  expect(provokedWarnings()).toHaveLength(id === text ? 1 : 0)
})

test('every override beats every catalogue, and an empty place leads on', () => {
  const messages = {
    'zh-Hant-TW': { a: { defaultMessage: 'exact' } },
    'zh-Hant': { b: { defaultMessage: 'wide' } },
  }
  // The null for `b` is skipped and the catalogue's text is found, while the empty string for `c`
  // counts as a text. The override of `a` wins although its tag `zh` is less specific than the
  // catalogue's.
  const overrides = { 'zh-Hant-TW': { b: null, c: '' }, zh: { a: 'override' } }
  const translate = getResolve('zh-Hant-TW', messages, overrides)
  expect([translate('a'), translate('b'), translate('c')]).toEqual(['override', 'wide', ''])
})

test('every language takes the same arguments as English', () => {
  // The result keeps the order of appearance, so a translation that swaps two placeholders fails
  // as well. An id unknown to English compares as having none.
  const placeholders = (text: string | null | undefined) => text?.match(/\{\w+\}/g) ?? []
  for (const catalogue of Object.values(componentMessages)) {
    for (const [id, { defaultMessage }] of Object.entries(catalogue)) {
      expect(placeholders(defaultMessage), id).toEqual(placeholders(EN_CATALOG[id]?.defaultMessage))
    }
  }
})

test('compiled texts are shared by locale and text; a broken text fails only when it is formatted', () => {
  expect(getFormatter('{a} chapters', 'en')).toBe(getFormatter('{a} chapters', 'en'))
  expect(getFormatter('{a} chapters', 'vi-VN')).not.toBe(getFormatter('{a} chapters', 'en'))
  // The text lacks its closing brace. Without values it is returned unparsed; with values
  // `getFormatter` has to compile it, and that throws.
  const translate = getResolve('en', { en: { broken: { defaultMessage: '{a' } } })
  expect(translate('broken')).toBe('{a')
  expect(() => translate('broken', { a: 1 })).toThrow()
})

test('the direction comes from the locale', () => {
  expect(['ar', 'he-IL', 'zh-CN', 'not a tag'].map(getLocaleDirection)).toEqual(['rtl', 'rtl', 'ltr', 'ltr'])
})

test('components speak English without a provider and keep one translate function within one', () => {
  const bare = renderHook(() => ({ locale: useLocale(), translate: useTranslator() }))
  expect(bare.result.current.locale).toBe('en')
  expect(bare.result.current.translate('@velmor.dialog.close')).toBe('Close')

  // Functions are compared by identity here: two renders with two calls each must leave a single
  // entry.
  const seen = new Set<unknown>()
  const Reader = () => {
    seen.add(useTranslator())
    return useTranslator()('@velmor.dialog.close')
  }
  // Builds new elements on each call, since React may skip Reader when it is handed the same
  // element again.
  const tree = () => (
    <ComponentLocaleProvider locale="ja-JP">
      <Reader />
    </ComponentLocaleProvider>
  )
  const view = render(tree())
  view.rerender(tree())
  expect(view.container.textContent).toBe('閉じる')
  expect(seen.size).toBe(1)
})

test('shared UI takes its texts and overlay settings from the application around it', () => {
  const useAll = () => ({ ...useTranslation(), modal: useModalDialogs(), container: useOverlayContainer() })
  const container = document.createElement('div')
  // Leaves `modalDialogs` out altogether when it is not given, so that the default is what gets
  // tested.
  const inside = (modalDialogs?: boolean) => ({
    wrapper: ({ children }: { children: ReactNode }) => (
      <UiEnvironment
        locale="ko-KR"
        translate={(key) => `app:${key}`}
        overlayContainer={container}
        {...(modalDialogs !== undefined && { modalDialogs })}
      >
        {children}
      </UiEnvironment>
    ),
  })
  const { t, lang, modal, container: found } = renderHook(useAll, inside()).result.current
  expect([t('save'), lang, modal, found]).toEqual(['app:save', 'ko-KR', true, container])
  expect(renderHook(useModalDialogs, inside(false)).result.current).toBe(false)
  // The kit's own texts follow the same locale, because UiEnvironment also wraps its children in a
  // ComponentLocaleProvider.
  expect(renderHook(useTranslator, inside()).result.current('@velmor.dialog.close')).toBe('닫기')
  expect(renderHook(useModalDialogs).result.current).toBe(true)
  // Only `useTranslation` throws without an environment; the two overlay hooks fall back to their
  // defaults.
  expect(() => renderHook(useAll)).toThrow('Shared UI requires an explicit locale and translation provider')
})
