// Drafts of earlier versions, told as the changes that they were to be: what they were about, and what stands there now.
import type { WorldChange } from '../../../../../shared/assistant/index.ts'
import { documentFailure } from '../../../../assistant/calls/index.ts'
import type { Connection } from '../../../../runtime/index.ts'
import { serializeDocumentYaml } from '../../../yaml/parse.ts'
import { describeAssetDraft } from './assets.ts'
import type { StoredDraft } from './draft.ts'
import { describeOutlineDraft } from './outlines.ts'
import { describePlanDraft } from './plans.ts'
import { describeRelationshipDraft } from './relationships.ts'
import { describeSkillDraft } from './skills.ts'
import { describeTemplateDraft } from './templates.ts'

export type { StoredDraft } from './draft.ts'
export { describePlanDraft } from './plans.ts'

interface DraftKind {
  isOf: RegExp
  describe: (connection: Connection, draft: StoredDraft) => WorldChange
  /** What its form doesn't say by itself. */
  format: string
}

const KINDS: readonly DraftKind[] = [
  {
    isOf: /^asset-/,
    describe: describeAssetDraft,
    format:
      'A field that is left out keeps its value, an empty text clears it. In a package, relations name their ends by the aliases of its assets.',
  },
  {
    isOf: /^(volume|chapter)-(outline|deletion)$|^outline-package$/,
    describe: describeOutlineDraft,
    format:
      'A field that is left out keeps its value, null clears it. "cascade: true" deletes the chapters of the volume, too.',
  },
  {
    isOf: /^relationship/,
    describe: describeRelationshipDraft,
    format:
      '"set" makes it another relationship from the given chapter on, "clear" ends it there. The ends stay the same.',
  },
  {
    isOf: /^(project-style-)?skill$/,
    describe: describeSkillDraft,
    format: 'The header says when the skill is used; its references follow the text.',
  },
  {
    isOf: /^template$/,
    describe: describeTemplateDraft,
    format: 'It is the whole template: what the draft leaves out would go. Ids connect its parts.',
  },
]

const kindOf = ({ kind }: StoredDraft) => KINDS.find(({ isOf }) => isOf.test(kind))

/** Null for what can only be read as it was written, as a draft that breaks off in the middle. */
export function describeDraft(connection: Connection, draft: StoredDraft): WorldChange | null {
  try {
    const change = kindOf(draft)?.describe(connection, draft)
    return change && change.things.length > 0 ? change : null
  } catch (error) {
    if (documentFailure(error)) return null
    throw error
  }
}

/** For the model, below the draft itself: how to read it, and what it would take the place of. */
export function explainDraft(connection: Connection, draft: StoredDraft): string {
  const plan = draft.kind === 'plan-set' && describePlanDraft(connection, draft)
  if (plan) return `The same plan by its names:\n${serializeDocumentYaml(plan)}`
  const change = describeDraft(connection, draft)
  const present = (change?.things ?? []).flatMap(({ name, fields }) =>
    fields.flatMap(({ field, before }) => (before ? `${name}, ${field}: ${before}` : [])),
  )
  const isGone = draft.operation !== 'create' && change?.things[0]?.name === ''
  return [
    kindOf(draft)?.format,
    isGone && 'What it was to change has been deleted.',
    present.length > 0 && `What stands there now:\n${present.join('\n')}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}
