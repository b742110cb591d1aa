/*
 * Lets a model create, update or delete what the author wants remembered, for one novel or,
 * without a project, for all of them. Resolving turns the quotes into evidence, tests proof and
 * budget, and describes the change; writing takes that intent and proves it once more before it
 * touches the store. The project id captured from the scope decides throughout which family of
 * store functions is used. Refusals of the store pass through one translator, so that the model
 * gets document errors.
 */
import { z } from 'zod'
import type { ChangeNote } from '../../../../shared/assistant/index.ts'
import type { MemoryEvidenceRef } from '../../../../shared/story/index.ts'
import { cutText } from '../../../../shared/text/index.ts'
import { DocumentError, resolveMention } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { readChapter } from '../../../novel/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import { getAppPreferences } from '../../../shell/index.ts'
import {
  assertMemorySourceCurrent,
  assertStoredMemoryBudget,
  createAgentMemory,
  createUserMemory,
  deleteAgentMemory,
  deleteUserMemory,
  MemoryBudgetExceededError,
  MemoryEvidenceError,
  readMemoryRevision,
  updateAgentMemory,
  updateUserMemory,
  validateMemoryEvidence,
} from '../../../story/index.ts'
import { resolveObjects } from '../objects.ts'
import { addIssues } from '../rules.ts'
import { defineWorldTool, type WorldIntent } from '../write.ts'
import { resolveMemoryQuotes } from './quotes.ts'

const NAME_LENGTH = 60
const handle = z.string().min(1).max(128)

/**
 * An empty chapter text counts as absent in these checks, so a deletion may carry it, where it has
 * no effect. An empty ref cannot get this far as a value, because the handle needs at least one
 * character.
 */
const input = z
  .strictObject({
    action: z.enum(['create', 'update', 'delete']),
    ref: handle.nullish(),
    quotes: z.array(z.string().min(1).max(2000)).min(1).max(4),
    visibleFromChapterId: z
      .string()
      .max(128)
      .nullish()
      .describe(
        'The chapter from which it holds. Null keeps what is set; an empty text: from the beginning.',
      ),
  })
  .superRefine(({ action, ref, visibleFromChapterId }, context) =>
    addIssues(context, [
      [action === 'create' && !!ref, 'ref', 'Omit ref when creating a memory.'],
      [action !== 'create' && !ref, 'ref', 'Update and delete require the ref of a memory from the context.'],
      [
        action === 'delete' && !!visibleFromChapterId,
        'visibleFromChapterId',
        'Omit the chapter anchor when deleting.',
      ],
    ]),
  )
type Input = z.infer<typeof input>

interface MemoryIntent extends WorldIntent {
  action: Input['action']
  /**
   * Set for update and delete, absent for create. Its presence is what later chooses between
   * updating and creating.
   */
  id?: string
  /** What it will say; of a deletion, how the author has asked for it. */
  content: string
  evidence: MemoryEvidenceRef[]
  /** Undefined leaves it as it is. */
  anchorId?: string | null
}

/** What the author wants from now on: in the novel of the conversation, or in everything that they write. */
export function manageMemory(scope: ToolScope) {
  const { projectId, sessionId, runId } = scope
  const level = projectId ? 'project' : 'user'
  const told = <T>(task: () => T): T => toldIn(scope.language, task)
  // Without a novel there is nothing to offer while global memory is off, so no tool is built.
  // Resolving reads the preference again, since it can change after that.
  if (!projectId && !scope.database.read(getAppPreferences).globalMemoryEnabled) return null

  /** Whether the words that a change rests on may carry it. Asked before the author is, and again in the write. */
  const proven = (connection: Connection, { id, content, evidence }: Omit<MemoryIntent, keyof WorldIntent>) =>
    told(() => {
      // The run id is asserted here because resolving has already gone through
      // resolveMemoryQuotes, which throws when there is none.
      const conversation = { database: connection, sessionId, projectId, runId: runId! }
      const source = validateMemoryEvidence(conversation, { scope: level, content, evidenceRefs: evidence })
      // A new memory has no earlier source to compare with, so this applies to changes of an
      // existing one.
      if (id) assertMemorySourceCurrent(connection, level, id, source)
      return source
    })

  return defineWorldTool<Input, MemoryIntent>(scope, {
    description:
      'Create, update or delete a memory. quotes is its text: 1 to 4 whole paragraphs of the author\'s messages in this conversation, word for word; a part of one is refused. Quote an answer to ask as "Question: … Answer: …". ref comes from the context. To delete, quote the request.',
    input,
    outdated: 'This memory changed. Decide again from its current text.',
    resolve(connection, { action, ref, quotes, visibleFromChapterId }) {
      if (!projectId && !getAppPreferences(connection).globalMemoryEnabled)
        throw new DocumentError('MEMORY_DISABLED', 'Author-global memory is disabled.')
      // A create has no ref, which leaves the basis empty and the id undefined.
      const basis = ref ? resolveObjects(connection, scope, projectId, 'memory', [ref]) : []
      const id = basis[0]?.id
      const evidence = resolveMemoryQuotes(connection, scope, quotes)
      // The text is built from the quotes that were matched, not from the raw input, so corrected
      // quotation marks are kept. Quotes "A" and "B" become two lines.
      const content = evidence.map(({ quote }) => quote).join('\n')
      const change = { action, id, content, evidence }
      proven(connection, change)
      // A fact of the novel may support a new or changed memory, but it says nothing about wanting
      // one gone.
      if (action === 'delete' && evidence.some(({ kind }) => kind === 'project_asset'))
        throw new DocumentError(
          'AUTHOR_REQUEST_REQUIRED',
          'Deleting a memory requires a current author message or answered Ask.',
        )
      // The id of the memory being replaced goes along as the exception; on create it is
      // undefined. Deletions add no text and skip this.
      if (action !== 'delete')
        told(() => assertStoredMemoryBudget(connection, { scope: level, projectId, content, exceptId: id }))
      const anchor = visibleFromChapterId && anchorOf(connection, scope, visibleFromChapterId)
      // Three outcomes for the anchor: on update in a novel, an empty text gives null, which
      // clears it; null or nothing gives undefined, which keeps it; a chapter gives its id. On
      // create an empty text stays undefined, as there is no anchor to clear.
      const holdsAlways = projectId !== null && action === 'update' && visibleFromChapterId === ''
      const before = id && readMemoryRevision(connection, level, id)?.content
      // An existing memory is named by its old text, the one the author knows. A new one is named
      // by what it will say.
      const name = cutText(before || content, NAME_LENGTH)
      const after = action === 'delete' ? undefined : content
      const notes: ChangeNote[] = [
        ...(projectId ? [] : [{ note: 'everyNovel' } as const]),
        ...(holdsAlways ? [{ note: 'holdsFromTheBeginning' } as const] : []),
      ]
      // The content field is dropped for a new memory whose whole text already fits in the name. A
      // deletion shows a before without an after.
      return {
        ...change,
        projectId,
        basis,
        named: anchor ? [{ kind: 'chapter', id: anchor.id, name: anchor.title }] : [],
        anchorId: anchor ? anchor.id : holdsAlways ? null : undefined,
        change: {
          action,
          things: [
            {
              kind: 'memory',
              name,
              fields: [
                ...(before || content !== name
                  ? [{ field: 'content', ...(before && { before }), ...(after && { after }) } as const]
                  : []),
                ...(anchor
                  ? [{ field: 'holdsFrom', after: `${anchor.orderIndex} · ${anchor.title}` } as const]
                  : []),
              ],
            },
          ],
          notes,
        },
      }
    },
    write(connection, intent) {
      const { action, id, content, anchorId: visibleFromChapterId, change } = intent
      // The source is worked out afresh from this connection rather than carried in the intent. As
      // it comes first, a refusal leaves the memory untouched.
      const source = proven(connection, intent)
      const { name } = change.things[0]!
      if (action === 'delete') {
        if (projectId) deleteAgentMemory(connection, id!)
        else deleteUserMemory(connection, id!)
        return [{ kind: 'memory', id: id!, name, deleted: true }]
      }
      // Saving is wrapped too, so evidence or budget errors raised by the store reach the model in
      // the same form as those from resolving.
      const saved = told(() => {
        if (!projectId)
          return id
            ? updateUserMemory(connection, id, content, source)
            : createUserMemory(connection, content, source)
        const memory = { content, visibleFromChapterId }
        return id
          ? updateAgentMemory(connection, id, memory, source)
          : createAgentMemory(connection, { projectId, source: 'agent', ...memory }, source)
      })
      // After an update the name comes from the new text, while the proposal used the old one.
      return [{ kind: 'memory', id: saved.id, name: cutText(content, NAME_LENGTH) }]
    },
  })
}

function anchorOf(connection: Connection, scope: ToolScope, ref: string) {
  if (!scope.projectId)
    throw new DocumentError('VALIDATION_FAILED', 'Only project memories can have a chapter anchor.')
  const chapter = readChapter(connection, resolveMention(connection, scope, ref, 'chapter'))
  // A chapter that was not found yields undefined here, which differs from the project id, so one
  // comparison covers both a missing chapter and one of another novel.
  if (chapter?.projectId !== scope.projectId)
    throw new DocumentError(
      'INVALID_REFERENCE',
      'The memory anchor must be a live chapter in the active novel.',
    )
  return chapter
}

const NOT_PROVEN =
  'A memory rests on whole sentences that the author has said in this conversation, on answers to your questions, or on assets of the novel. What the author only quotes, and what you suggested, is none of it.'

/** The store's refusals, as models get them. */
function toldIn<T>(language: ToolScope['language'], task: () => T): T {
  // The task has to be synchronous: a promise returned from it would reject outside this try.
  try {
    return task()
  } catch (error) {
    if (error instanceof MemoryEvidenceError)
      throw new DocumentError(
        error.code.toUpperCase(),
        error.code === 'memory_evidence_changed'
          ? 'The author has changed this memory since. Only newer words of the author can change it.'
          : language === 'zh-CN'
            ? error.message
            : NOT_PROVEN,
      )
    if (error instanceof MemoryBudgetExceededError)
      throw new DocumentError('MEMORY_BUDGET', language === 'zh-CN' ? error.message : error.english)
    // Anything that is not one of the two store errors goes on unchanged.
    throw error
  }
}
