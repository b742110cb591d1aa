/*
 * Checks the pure tab functions by writing a strip as one line of text, with the tab in front in
 * brackets. The helpers open chapters by name and share one counter, so that each opening gets a
 * higher `seq` than those before it, by which `openTab` judges age.
 */
import { expect, test } from 'vitest'
import { closeTab, DOCK_TAB_CAP, type DockTabsState, NO_TABS, openTab } from './tabs.ts'

const chapter = (id: string, title = id) => ({ kind: 'chapter', id, title })
let opened = 0
const open = (state: DockTabsState, ...names: string[]) =>
  names.reduce((tabs, name) => openTab(tabs, chapter(name), ++opened), state)
/**
 * Cuts off the eight characters of `chapter:`, so `chapter:b` in front reads `[b]`.
 */
const shown = ({ tabs, activeTabId }: DockTabsState) =>
  tabs.map(({ id }) => (id === activeTabId ? `[${id.slice(8)}]` : id.slice(8))).join(' ')

// In the second case b is opened again to bring it to the front at place 1. Once it is closed, c
// has moved to that place and comes to the front.
test.each<[string, DockTabsState, string]>([
  ['what is open comes to the front in its place', open(NO_TABS, 'a', 'b', 'c', 'a'), '[a] b c'],
  [
    'a closed tab gives way to its right neighbour',
    closeTab(open(NO_TABS, 'a', 'b', 'c', 'b'), 'chapter:b'),
    'a [c]',
  ],
  ['the last one to its left', closeTab(open(NO_TABS, 'a', 'b'), 'chapter:b'), '[a]'],
  ['one behind it leaves the front as it is', closeTab(open(NO_TABS, 'a', 'b'), 'chapter:a'), '[b]'],
  ['the only one leaves the novel', closeTab(open(NO_TABS, 'a'), 'chapter:a'), ''],
])('%s', (_name, state, expected) => {
  expect(shown(state)).toBe(expected)
})

// Opening t0 again gives it the highest `seq`, which leaves t1 as the oldest. The new tab pushes
// t1 out, hence the names from t2 on.
test('a full strip gives up what nobody has looked at for longest, never what is in front', () => {
  const names = Array.from({ length: DOCK_TAB_CAP }, (_, index) => `t${index}`)
  // The first one was looked at again, and stands in front.
  const full = open(NO_TABS, ...names, 't0')
  expect(shown(open(full, 'new'))).toBe(`t0 ${names.slice(2).join(' ')} [new]`)
})

// The expected array has one element, so a second tab for the same chapter would fail here too.
test('opened again, a tab shows what is new of it', () => {
  const { tabs } = openTab(open(NO_TABS, 'a'), chapter('a', 'New title'), ++opened)
  expect(tabs).toMatchObject([{ ref: { title: 'New title' } }])
})
