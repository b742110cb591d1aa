/*
 * Renders research calls through the general tool view, opens whatever can be opened and matches
 * the visible text. The cases cover a partial read, a failed read and a list of reports.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadAssistantTexts } from '../../../shell/index.ts'
import { ToolView } from '../index.ts'

// Subscribing has to return a function, as it does here, so that there is something to call on
// unsubscribing.
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: { onDataChanged: () => () => {} } }))
beforeEach(() => loadAssistantTexts())
afterEach(cleanup)

test.each([
  [
    'read_research_source',
    { name: 'Emma', filter: { number: 3 } },
    { number: 3, offset: 0, end: 6000, totalChars: 18_000 },
    /Emma · .*3.*0–6,000 \/ 18,000/,
  ],
  [
    'read_research_source',
    { name: 'Emma', filter: { number: 3 } },
    { kind: 'research_material_receipt', status: 'unavailable' },
    /The text of the book isn’t at hand/,
  ],
  [
    'list_research',
    {},
    { items: [{ reportId: 'r', title: 'Why Emma holds', bookTitle: 'Emma' }] },
    /Why Emma holds/,
  ],
])('%s shows what was read, never the words', (toolName, args, result, expected) => {
  const item = {
    // A row that was opened once stays open.
    id: String(expected),
    kind: 'tool' as const,
    sequence: 1,
    startedAt: 1,
    toolCallId: 'call',
    toolInstanceId: 'call',
    toolName,
    state: 'completed' as const,
    argsText: JSON.stringify(args),
    resultPreview: JSON.stringify(result),
  }
  // Arguments and result were serialized above because the renderers parse them from text.
  const { container } = render(<ToolView item={item} />)
  // The query variant returns an empty list where a row has no buttons; the get variant would
  // throw.
  for (const button of screen.queryAllByRole('button')) fireEvent.click(button)
  expect(container.textContent).toMatch(expected)
})
