import { z } from 'zod'
import { asObject } from '../../../shared/assistant/tool-input/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { ResourcePath } from '../execution/slots.ts'
import { familiesOf } from './families.ts'

/** How a model names a document. What it gets with every result of these tools, it can send as it is. */
export const locatorFields = (scope: ToolScope) => ({
  kind: z.enum(familiesOf(scope).map(({ kind }) => kind)),
  name: z.string().min(1).max(500).optional().describe('Exact original title.'),
  filter: z.record(z.string(), z.union([z.string(), z.number()])).optional(),
  section: z.string().min(1).max(500).optional(),
})

/** What a call touches, as far as its arguments tell. */
export function placeOf(input: unknown): ResourcePath {
  const { kind, name } = asObject(input) ?? {}
  return ['documents', kind, name].filter((part) => typeof part === 'string')
}
