/*
 * Checks what MemorySource shows for five provenances: the summary line, the explanation behind it
 * and whether the quoted words appear. The real texts are loaded first, because the expectations
 * are written against the English wording and not against message keys.
 */
import { cleanup, render } from '@testing-library/react'
import { afterEach, beforeAll, expect, test } from 'vitest'
import type { MemoryProvenance } from '../../../../shared/story/index.ts'
import { loadAssistantTexts } from '../../../shell/index.ts'
import { MemorySource } from './memory-source.tsx'

beforeAll(loadAssistantTexts)
afterEach(cleanup)

const QUOTE = 'Never a dream.'
const evidence = [{ kind: 'user_message' as const, referenceId: 'm', quote: QUOTE }]
const NOTED = 'Source · Noted by the assistant from your words'

// Each row holds the exact summary line, a pattern for the detail, whether the quote must appear,
// and the provenance. The last row still passes evidence, so it proves that the state withholds
// the quote and not a lack of evidence.
test.each<[string, RegExp, boolean, MemoryProvenance]>([
  ['Source · Not known', /another device/, false, { actor: 'unknown', state: 'unknown', evidence: [] }],
  ['Source · Written by you', /yourself/, false, { actor: 'author', state: 'available', evidence: [] }],
  [NOTED, /these words\.$/, true, { actor: 'assistant', state: 'available', evidence }],
  [
    `${NOTED} · Its source has changed since`,
    /changed since/,
    true,
    { actor: 'assistant', state: 'changed', evidence },
  ],
  [`${NOTED} · Its source is gone`, /deleted/, false, { actor: 'assistant', state: 'unavailable', evidence }],
])('"%s" opens to what that means, with the words that still stand', (line, detail, isQuoted, provenance) => {
  const { container } = render(<MemorySource provenance={provenance} />)
  expect(container.querySelector('summary')?.textContent).toBe(line)
  expect(container.querySelector('p')?.textContent).toMatch(detail)
  expect(container.textContent.includes(QUOTE)).toBe(isQuoted)
})
