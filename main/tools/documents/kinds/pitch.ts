/*
 * Lets an assistant find, read and write the sections of its conversation's pitch as Markdown
 * documents. Reads and writes both go through `readSection`, which first has `pitchTarget` check
 * path and scope and then reports text, revision, version and a possible lock. A write applies its
 * edit to that state inside the commit, reads the section once more for the new revision, and
 * tells the windows only afterwards.
 */
import {
  PITCH_BRIEF_SECTION_KEYS,
  PITCH_BRIEF_SECTION_MAX_CHARS,
  type PitchSectionKey,
} from '../../../../shared/assistant/pitch-brief.ts'
import { digestOf, DocumentError } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import {
  applyEdits,
  getBrief,
  isPitchBriefConsumed,
  type PitchSections,
  pitchUpdate,
  sectionsOf,
} from '../../../assistant/record/index.ts'
import { broadcastToAllWindows } from '../../../ipc/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import type { DocumentFamily, DocumentText } from '../family.ts'
import { matchesLocator } from '../locators.ts'
import { documentPath, parseDocumentPath } from '../paths.ts'
import { earlierTextInReceipt } from './earlier-text.ts'

const KIND = 'pitch-section'

/**
 * Serves twice: as the lock in what is read, and as the error that a write throws.
 */
const ARCHIVED = {
  code: 'BRIEF_CONSUMED',
  message: 'This pitch is archived after novel creation. A new idea needs a new conversation.',
}

/** What a conversation without a novel settles of the next one, section by section. */
export const pitchSections: DocumentFamily = {
  kind: KIND,
  foundIn: 'global',
  format: {
    type: 'markdown',
    texts: {
      'zh-CN': {
        hint: `立项企划的一节，属于当前对话，在小说创建之前使用。固定五节：${PITCH_BRIEF_SECTION_KEYS.join('、')}。每节是 Markdown，最多 ${PITCH_BRIEF_SECTION_MAX_CHARS} 字符；空内容清空本节，其他节不受影响。小说创建后企划归档，只能读；新的构思要在新的对话里开始。`,
        example: '一部海港悬疑小说，关注信任与守候。',
      },
      'en-US': {
        hint: `One section of the story pitch, which belongs to this conversation and comes before the novel. There are five: ${PITCH_BRIEF_SECTION_KEYS.join(', ')}. Each is Markdown of at most ${PITCH_BRIEF_SECTION_MAX_CHARS} characters; an empty text clears this section alone. Once the novel is made, the pitch can only be read; a new idea needs a new conversation.`,
        example: 'A mystery in a harbor town, about trust and waiting.',
      },
    },
    maxChars: PITCH_BRIEF_SECTION_MAX_CHARS,
  },
  // Doesn't ask the database, so sections not yet written are found as well; any role but the
  // author's finds none.
  find: (_connection, { role, sessionId }, wanted) =>
    PITCH_BRIEF_SECTION_KEYS.filter(
      (name) => role === 'author' && matchesLocator({ kind: KIND, name }, wanted),
    ).map((name) => ({
      path: documentPath('app', ['sessions', sessionId, 'pitch', `${name}.md`]),
      locator: { kind: KIND, name },
    })),
  read: (scope, path) => scope.database.read((connection) => readSection(connection, scope, path)),
  async write(scope, path, change) {
    const section = pitchTarget(scope, path)
    // Stays undefined unless the commit runs its callback as far as the accepted write, and so
    // decides about the broadcast.
    let written: PitchSections | undefined
    const receipt = await change.commit((connection) => {
      // Read anew within the commit, so that the edit and its base version rest on the same state.
      const now = readSection(connection, scope, path)
      if (now.locked) throw new DocumentError(now.locked.code, now.locked.message)
      const write = { section, baseVersion: now.version, content: change.apply(now) }
      const { results, sections } = applyEdits(connection, {
        sessionId: scope.sessionId,
        actor: 'agent',
        writes: [write],
      })
      // `applyEdits` reports a refused write in its results, so without this check the receipt
      // would claim a success.
      for (const result of results) {
        if (result.status === 'rejected')
          throw new DocumentError('CONFLICT', `Pitch write refused: ${result.code}. Read the section again.`)
      }
      written = sections
      // Content and version are part of the digest, so the revision has to be computed after the
      // write.
      return {
        revision: readSection(connection, scope, path).revision,
        details: { before: now.text, version: sections[section].version },
      }
    })
    // Not for an answer that was given before.
    if (written) broadcastToAllWindows('pitchBriefUpdated', pitchUpdate(scope.sessionId, written))
    return receipt
  },
  ...earlierTextInReceipt,
  artifact({ path, locator }) {
    // The second segment is the session id, so all sections of one conversation share the artifact
    // id and differ only in title.
    return { kind: 'brief', id: parseDocumentPath(path).segments[1]!, title: locator.name }
  },
}

/** The section that a path means. A pitch belongs to its own conversation, and to the author's assistant there. */
function pitchTarget({ scopeType, role, sessionId }: ToolScope, path: string): PitchSectionKey {
  const { segments } = parseDocumentPath(path)
  // A fourth segment of `premise.md` gives the key `premise`. This is settled before the scope, so
  // an unknown section counts as not found even in another conversation's path.
  const key = PITCH_BRIEF_SECTION_KEYS.find((known) => segments[3] === `${known}.md`)
  if (!key || segments.length !== 4)
    throw new DocumentError('DOCUMENT_NOT_FOUND', 'Use one of the five returned pitch section paths.')
  if (segments[1] !== sessionId || scopeType !== 'global' || role !== 'author')
    throw new DocumentError(
      'SCOPE_DENIED',
      'The pitch belongs to this general conversation, before project creation.',
    )
  return key
}

/** Only the section itself makes its revision: the first write to one must not outdate what was read of another. */
function readSection(
  connection: Connection,
  scope: ToolScope,
  path: string,
): DocumentText & { version: number } {
  const key = pitchTarget(scope, path)
  const brief = getBrief(connection, scope.sessionId)
  const section = sectionsOf(brief)[key]
  const isArchived = isPitchBriefConsumed(brief)
  return {
    text: section.content.replace(/\r\n?/g, '\n'),
    revision: digestOf([scope.sessionId, key, section, isArchived]),
    version: section.version,
    ...(isArchived && { locked: ARCHIVED }),
  }
}
