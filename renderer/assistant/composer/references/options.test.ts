import { expect, test } from 'vitest'
import type { AiAgentTaskReference } from '../../../../shared/assistant/index.ts'
import { referencesOf } from './options.ts'

const storm: AiAgentTaskReference = {
  type: 'chapter',
  projectId: 'p',
  chapterId: 'c',
  label: 'Storm',
  orderIndex: 2,
}
const t = ((key: string) => key) as never

test.each([
  ['nothing, beside a novel', [], 'p', ['latest_written_chapter']],
  ['a chapter', [storm], 'p', ['chapter']],
  ['nothing, about no novel', [], undefined, []],
])('a message that points at %s', (_what, refs, projectId, expected) => {
  const parts = [
    { kind: 'text' as const, text: 'Go on' },
    ...refs.map((ref) => ({ kind: 'tag' as const, ref })),
  ]
  expect(referencesOf(parts, projectId, t).map(({ type }) => type)).toEqual(expected)
})
