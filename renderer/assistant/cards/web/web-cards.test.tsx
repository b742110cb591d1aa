/*
 * Draws calls through ToolView, with arguments and results as JSON text, and checks what the
 * author would read of searches and fetches. The helper show builds the call, clicks its rows and
 * returns the text of the whole document, so a test that shows a second call has to clean up the
 * first. Progress goes straight into the store, under the instance id that show gives to its
 * calls.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { loadAssistantTexts } from '../../../shell/index.ts'
import { receiveWebFetchProgress, useWebFetchProgress } from '../../runs/fetch-progress.ts'
import { ToolView } from '../index.ts'

// Whatever is read from the mock is a function that returns a function doing nothing, so a
// subscription made through it gets something to call when it ends.
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: new Proxy({}, { get: () => () => () => {} }) }))

beforeEach(() => loadAssistantTexts())
afterEach(cleanup)

/**
 * Gives each call an id of its own, because ToolDisclosure remembers by id whether a row was open.
 * With one id for all, a row opened earlier would start open and the click in show would close it.
 */
let calls = 0
function show(toolName: string, args: object, result: object | null, state: ToolItem['state'] = 'completed') {
  const item = {
    id: `call-${++calls}`,
    kind: 'tool',
    sequence: 1,
    startedAt: 1,
    toolCallId: 'c',
    toolInstanceId: 'i',
  } as const
  // A null result stays null, as for a call that has not answered yet, and does not become the
  // text "null".
  const resultPreview = result && JSON.stringify(result)
  render(<ToolView item={{ ...item, toolName, state, argsText: JSON.stringify(args), resultPreview }} />)
  for (const row of screen.queryAllByRole('button')) fireEvent.click(row)
  return document.body.textContent
}

test('a search shows its hits, and tells none from an answer that is no list', () => {
  const hit = { title: 'Pay', url: 'https://lamps.com/pay', snippet: '£50' }
  const results = [hit, { snippet: 'Alone' }, {}, { title: 'Bad', url: 'javascript:x()' }]
  const args = { query: 'keepers' }
  expect(show('web_search', args, { provider: 'exa-mcp', results })).toMatch(
    /keepers.*4 found · Exa.*£50.*lamps.com.*Alone/,
  )
  // The title and the host of the one hit with a web address both link to it; the javascript:
  // address gives no link.
  expect(screen.getAllByRole('link').map((link) => link.getAttribute('href'))).toEqual([hit.url, hit.url])
  cleanup()
  expect(show('web_search', args, { provider: 'exa-mcp', results: [] })).toContain('Nothing found.')
  cleanup()
  expect(show('web_search', args, {})).not.toContain('Nothing found.')
})

test('pages are counted while they are read, by the last that was heard of them', () => {
  const rows = ['success', 'error', 'fetching'].map((stage, index) => ({
    url: `https://site-${index}.com/`,
    stage,
  }))
  receiveWebFetchProgress({ instanceId: 'i', rows })
  // Each of these updates has one sound row and one that must be refused, for its unknown stage or
  // its overlong address. Had either been taken, the total below would be 2 and not 3.
  for (const bad of [
    { ...rows[0], stage: 'lost' },
    { ...rows[0], url: 'x'.repeat(8193) },
  ])
    receiveWebFetchProgress({ instanceId: 'i', rows: [rows[0], bad] })
  expect(show('web_fetch', { urls: ['https://site-0.com/'] }, null, 'running')).toMatch(
    /site-0.com.*2 \/ 3.*trying|2 \/ 3/,
  )
  // New rows replace the old ones, so the count goes from 2 / 3 to 1 / 1. Inside act, React has
  // redrawn before the text is read.
  act(() => receiveWebFetchProgress({ instanceId: 'i', rows: rows.slice(0, 1) }))
  expect(document.body.textContent).toContain('1 / 1')
  // Progress of 128 other calls pushes out the entry of the first, so the store does not grow
  // without end.
  for (let index = 0; index < 128; index++) receiveWebFetchProgress({ instanceId: `other-${index}`, rows })
  expect(useWebFetchProgress.getState().entries.has('i')).toBe(false)
})

test('of pages that were not read the author hears why, in their own words', () => {
  const failed = { url: 'https://a.com/', status: 'error', error: 'Use web_search' }
  // In turn: a code with words of its own, a code without, and a page with no code that names its
  // address only under source.
  const pages = [
    { ...failed, errorCode: 'timeout' },
    { ...failed, errorCode: 'too-large' },
    { source: 'https://b.com', status: 'error' },
  ]
  const text = show('web_fetch', {}, { pages })
  expect(text).toMatch(/took too long.*couldn’t be read.*b\.com/i)
  // The tool's own error text names another tool for the model to use, and must not reach the
  // author.
  expect(text).not.toContain('web_search')
  cleanup()
  expect(show('web_fetch', {}, { ok: false, code: 'network' }, 'error')).toContain('couldn’t be reached')
})
