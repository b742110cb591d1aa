/*
 * Renders the notice for a settled chapter with different stored details and compares the text of
 * each top-level element with the expected lines. The component returns a fragment, so its
 * messages are direct children of the container, and an empty list means that nothing was drawn.
 */
import { cleanup, render } from '@testing-library/react'
import { afterEach, beforeAll, expect, test } from 'vitest'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { loadAssistantTexts } from '../../../shell/index.ts'
import { ReviewAfterSettlement } from './review-after-settlement.tsx'

beforeAll(() => loadAssistantTexts())
afterEach(cleanup)

test.each([
  [
    {
      consistencyReview: { scheduled: true, pendingEarlierChapters: 2, openFindingsFromCompletedReviews: 3 },
    },
    [
      'Next, this chapter is compared with all that came before.',
      '2 other chapters still wait for their review',
      '3 consistency issues in other chapters',
    ],
  ],
  [
    {
      consistencyReview: { scheduled: false, pendingEarlierChapters: 0, openFindingsFromCompletedReviews: 0 },
    },
    [],
  ],
  // Settled by an earlier program.
  [{}, []],
])('a settlement with %j says %j', (details, expected) => {
  // The component reads only the preview, so the cast can leave out the rest of the item.
  const item = { resultPreview: JSON.stringify({ ok: true, details }) } as ToolItem
  const { container } = render(<ReviewAfterSettlement item={item} />)
  expect(Array.from(container.children, ({ textContent }) => textContent)).toEqual(expected)
})
