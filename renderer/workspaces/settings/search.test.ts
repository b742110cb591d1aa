/*
 * Checks the settings search as plain functions, without rendering anything: filtering by query,
 * grouping hits by tab and dropping a query when the language changes, plus the fallback for an
 * unknown tab id. The translator is fixed to zh-CN, so the expected hits rest on the real Chinese
 * texts.
 */
import { expect, test } from 'vitest'
import { type MessageKey, translate } from '../../shell/index.ts'
import {
  carryQueryAcrossLanguage,
  filterSettingsSections,
  groupSettingsHitsByTab,
  type SettingsSearchUnit,
} from './search.ts'
import { DEFAULT_SETTINGS_TAB, normalizeSettingsTab, type SettingsTabId } from './tabs.ts'

const t = (key: MessageKey, values?: Record<string, string | number>) => translate(key, values, 'zh-CN')
const unit = (
  id: string,
  labelKey: MessageKey,
  more: Partial<SettingsSearchUnit> = {},
): SettingsSearchUnit => ({
  id,
  tab: 'general',
  labelKey,
  ...more,
})
/**
 * The three share the general tab, so a query that matches the tab's name must return them
 * together.
 */
const UNITS = [
  unit('theme', 'settings.theme', { keywordsKey: 'settings.theme.keywords' }),
  unit('language', 'settings.language', { keywordsKey: 'settings.language.keywords' }),
  unit('words', 'settings.title', { scopeKey: 'shortcuts.scope.global' }),
]

test.each([
  ['only blanks show everything', '  ', ['theme', 'language', 'words']],
  ['the path belongs to every section', '›', ['theme', 'language', 'words']],
  ['the name of the tab finds all its sections', '通用', ['theme', 'language', 'words']],
  ['keywords, whatever the case', ' LANGUAGE ', ['language']],
  ['where it holds', '设置（全局）', ['words']],
  ['nothing', '没有这样的设置', []],
])('%s: %j', (_name, query, found) => {
  // Comparing the ids in order also proves that filtering keeps the order of the input.
  expect(filterSettingsSections(UNITS, query, t).map(({ id }) => id)).toEqual(found)
})

test('hits of one tab make one group, in the order of the tabs', () => {
  // The index becomes the id, so the expected groups show which hit landed where.
  const hits = ['general', 'general', 'writing', 'local'].map((tab, id) =>
    unit(String(id), 'settings.theme', { tab: tab as SettingsTabId }),
  )
  const groups = groupSettingsHitsByTab(hits).map((group) => [group.tab, ...group.hits.map(({ id }) => id)])
  expect(groups).toEqual([
    ['general', '0', '1'],
    ['writing', '2'],
    ['local', '3'],
  ])
})

test('a query does not survive a change of language; an unknown tab is the first one', () => {
  expect(carryQueryAcrossLanguage('外观', 'zh-CN', 'en-US')).toBe('')
  expect(carryQueryAcrossLanguage('外观', 'zh-CN', 'zh-CN')).toBe('外观')
  expect(normalizeSettingsTab('retired')).toBe(DEFAULT_SETTINGS_TAB)
})
