/*
 * Tells a skill draft as a change to the skill itself, followed by its reference files. The
 * content is split into a YAML header and a text body, and the stored skill, if there is one,
 * gives the name and the earlier values. The references come from a table of their own, by the
 * draft's id.
 */
import type { ChangedThing, WorldChange } from '../../../../../shared/assistant/index.ts'
import { isRecord } from '../../../../../shared/json.ts'
import type { Connection } from '../../../../runtime/index.ts'
import { getAgentSkillById } from '../../../../skills/index.ts'
import { parseDocumentYaml } from '../../../yaml/parse.ts'
import { draftField, idIn, type StoredDraft, textIn } from './draft.ts'

/**
 * Matches only at the very start and ends at the first closing line, so later rules of dashes stay
 * in the body.
 */
const HEADER = /^---\n([\s\S]*?)\n---\n?/

export function describeSkillDraft(connection: Connection, draft: StoredDraft): WorldChange {
  const { header, body } = partsOf(draft.content)
  const now = draft.operation === 'create' ? null : getAgentSkillById(connection, idIn(draft, 'skills'))
  const known = now && (now.displayName || now.name)
  const name = known || textIn(header.displayName) || textIn(header.name)
  if (draft.operation === 'delete') return { action: 'delete', things: [{ kind: 'skill', name, fields: [] }] }
  const replaces = (before: string) => (now ? { before } : undefined)
  const fields = [
    ...draftField('description', header.description, replaces(now?.description ?? '')),
    ...draftField('body', body, replaces(now?.bodyMarkdown ?? '')),
  ]
  // An update whose skill isn't found is told as a creation, with no earlier values.
  return {
    action: now ? 'update' : 'create',
    things: [{ kind: 'skill', name, fields }, ...referencesOf(connection, draft.id)],
  }
}

function partsOf(content: string): { header: Record<string, unknown>; body: string } {
  // HEADER knows only \n, so other line ends are changed before it is tried.
  const text = content.replace(/\r\n?/g, '\n')
  const [whole = '', yaml = ''] = HEADER.exec(text) ?? []
  const header = parseDocumentYaml(yaml, text.length + 1)
  return { header: isRecord(header) ? header : {}, body: text.slice(whole.length).trim() }
}

/**
 * A path such as "references/tone.md" is named "tone". No earlier text is looked up, so references
 * are shown without one.
 */
const referencesOf = (connection: Connection, draftId: string): ChangedThing[] =>
  (
    connection
      .prepare(
        `SELECT relative_path AS path, content FROM agent_document_draft_files
         WHERE draft_id = ? ORDER BY position, relative_path`,
      )
      .all(draftId) as { path: string; content: string }[]
  ).map(({ path, content }) => ({
    kind: 'skill-reference',
    name: path.replace(/^references\/|\.md$/g, ''),
    fields: draftField('body', partsOf(content).body),
  }))
