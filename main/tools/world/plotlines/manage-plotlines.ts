/*
 * Lets the model create, update, delete or propose plotlines. The input rules run first, and the
 * non-null assertions further down rely on them. After that, resolve turns refs into ids and
 * builds the change that the author sees, and write applies that same intent later on. Time may
 * pass between the two, so write looks again for a pending proposal of the same name and for
 * chapter effects that have come or gone. The helpers at the end serve both phases or build the
 * rows of the card.
 */
import { z } from 'zod'
import type { ChangedField, ChangeNote } from '../../../../shared/assistant/index.ts'
import type { Plotline } from '../../../../shared/story/index.ts'
import { DocumentError, resolveAgentProjectId, resolveMention } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { comparePlaces, readChapter } from '../../../novel/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import {
  comparableName,
  createPlotline,
  deletePlotline,
  findPlotline,
  getWritingFrontierOrder,
  listPendingPlotlineProposals,
  proposePlotline,
  updatePlotline,
} from '../../../story/index.ts'
import { shownField } from '../fields.ts'
import { ChangedObjectsError, resolveObjects } from '../objects.ts'
import { addIssues, isGiven } from '../rules.ts'
import { defineWorldTool, type WorldIntent } from '../write.ts'

/**
 * Null and undefined both pass as left out. The text is not trimmed, which is why the rule for
 * entrySummary trims it before testing for emptiness.
 */
const text = (max: number) => z.string().max(max).nullish()

/**
 * Name and tags are trimmed while parsing, so a name of blanks arrives as '' and counts as missing
 * in the rules below.
 */
const input = z
  .strictObject({
    action: z.enum(['create', 'update', 'delete', 'propose']),
    ref: z.string().min(1).max(128).nullish(),
    name: z.string().trim().max(100).nullish(),
    intentSummary: text(5000),
    priority: z.int().min(-100).max(100).nullish(),
    tags: z.array(z.string().trim().max(50)).max(30).nullish(),
    sourceChapterId: z.string().min(1).max(128).nullish(),
    entrySummary: text(2000),
    entryStateAfter: text(1000),
    supportingQuote: text(2000),
  })
  .superRefine((line, context) => {
    const { action, ref, name, intentSummary, priority, tags, sourceChapterId, entrySummary } = line
    const isNew = action === 'create' || action === 'propose'
    // Truthiness decides here, so an empty string in a chapter field counts as not given.
    const hasChapterFields = [sourceChapterId, entrySummary, line.entryStateAfter, line.supportingQuote].some(
      Boolean,
    )
    // Here 0, '' and [] do count as given: an update with only priority 0 is accepted, and a
    // delete with priority 0 is refused with 'Delete takes only ref.'
    const changes = [intentSummary, priority, tags].some(isGiven)
    addIssues(context, [
      [isNew && !name, 'name', 'A suggested name is required.'],
      [isNew && !!ref, 'ref', 'Omit ref when creating or proposing.'],
      [action === 'propose' && !sourceChapterId, 'sourceChapterId', 'Proposal needs its source chapter.'],
      [action === 'propose' && !entrySummary?.trim(), 'entrySummary', 'Proposal needs its chapter meaning.'],
      [
        action === 'create' && hasChapterFields,
        'sourceChapterId',
        'Chapter effects belong to a proposal or chapter sync.',
      ],
      [!isNew && !ref, 'ref', 'Use the ref from list_plotlines.'],
      [!isNew && hasChapterFields, 'sourceChapterId', 'Chapter fields are only for proposals.'],
      [action === 'update' && !name && !changes, 'ref', 'Update needs a changed field.'],
      [action === 'delete' && (!!name || changes), 'name', 'Delete takes only ref.'],
    ])
  })
type Input = z.infer<typeof input>

/**
 * Carries the input as it came, plus what resolve has worked out: id for update and delete,
 * chapterId for a proposal.
 */
interface PlotlineIntent extends WorldIntent {
  projectId: string
  line: Input
  id?: string
  chapterId?: string
  /** What chapters have done to a line that goes. */
  effects?: number
}

export const managePlotlines = (scope: ToolScope) =>
  defineWorldTool<Input, PlotlineIntent>(scope, {
    description:
      "create a plotline that the author asked for; propose one that you found in a written chapter, with sourceChapterId (the chapter's ref) and entrySummary (what the chapter means for it). update and delete take a ref from list_plotlines. What a chapter does to a plotline is recorded by sync_chapter_story.",
    input,
    resolve(connection, line) {
      const { action, ref, name } = line
      const projectId = resolveAgentProjectId(connection, scope)
      // findProposal supplies the chapter id, an empty basis and the change together.
      if (action === 'propose')
        return { projectId, line, ...findProposal(connection, scope, projectId, line) }
      if (action === 'create') {
        // Refuses before the author is asked. The write phase repeats the check, because a
        // matching proposal can turn up in between.
        assertNotProposed(connection, projectId, name!)
        const change = {
          action,
          things: [{ kind: 'plotline' as const, name: name!, fields: fieldsOf(line) }],
        }
        return { projectId, line, basis: [], change }
      }
      // The basis keeps the revision that is compared again before writing, so an approval does
      // not cover a plotline that has changed since.
      const basis = resolveObjects(connection, scope, projectId, 'plotline', [ref!])
      const { id } = basis[0]!
      const known = findPlotline(connection, id)!
      const thing = { kind: 'plotline', name: known.name } as const
      if (action === 'update') {
        const things = [{ ...thing, fields: fieldsOf(line, known) }]
        return { projectId, line, id, basis, change: { action, things } }
      }
      // Both counts go on the card, and effects also stays in the intent for write to compare.
      // With 3 effects and 2 promises the card gets a goesAlong note before noWayBack; with none
      // of either, only noWayBack.
      const effects = countOf(connection, 'visible_plotline_effects', id)
      const promises = countOf(connection, 'visible_plotline_promises', id)
      const notes: ChangeNote[] = [
        ...(effects + promises ? [{ note: 'goesAlong', records: { effects, promises } } as const] : []),
        { note: 'noWayBack' },
      ]
      return {
        projectId,
        line,
        id,
        basis,
        effects,
        change: { action, things: [{ ...thing, fields: [] }], notes },
      }
    },
    // Nothing of the novel changes before its author has decided on the proposal itself.
    asks: ({ line }) => (line.action === 'propose' ? 'never' : undefined),
    // Runs after the basis has been compared with the current state. An error thrown here takes
    // back whatever this call has already written.
    write(connection, { projectId, line, id, chapterId, effects }) {
      const { action, name, intentSummary, priority, tags } = line
      // A null priority becomes undefined, and tags that were trimmed to nothing are dropped:
      // ['war', ''] is stored as ['war']. An empty list stays a list and is not turned into
      // undefined.
      const values = { intentSummary, priority: priority ?? undefined, tags: tags?.filter(Boolean) }
      if (action === 'propose') {
        const { entrySummary, entryStateAfter, supportingQuote } = line
        const { proposalId, suggestedName, isDecided } = proposePlotline(connection, {
          projectId,
          sourceChapterId: chapterId!,
          suggestedName: name!,
          entrySummary: entrySummary!,
          intentSummary,
          entryStateAfter,
          supportingQuote,
        })
        // proposePlotline can come back with a proposal that has been decided already. The error
        // keeps the model from reporting it as newly pending.
        if (isDecided)
          throw new DocumentError(
            'ALREADY_DECIDED',
            'The author has already decided on this proposal. Look at list_plotlines, and do not propose it again.',
          )
        return [{ kind: 'proposal', id: proposalId, name: suggestedName }]
      }
      if (action === 'create') {
        assertNotProposed(connection, projectId, name!)
        const made = createPlotline(connection, { projectId, name: name!, ...values })
        return [{ kind: 'plotline', id: made.id, name: made.name }]
      }
      // Read afresh, since an earlier call of the same answer may have raised the version after
      // the card was made. The approved state has been checked by now, so the current version is
      // the right one to expect.
      const known = findPlotline(connection, id!)!
      if (action === 'delete') {
        // Deleting takes the chapter effects along, and the author agreed to a certain number. If
        // the card said 3 and there are 4 now, nothing is deleted and the call is refused as
        // changed.
        if (countOf(connection, 'visible_plotline_effects', id!) !== effects)
          throw new ChangedObjectsError(projectId, [{ kind: 'plotline', id: id! }])
        deletePlotline(connection, id!, known.version)
        return [{ kind: 'plotline', id: id!, name: known.name, deleted: true }]
      }
      // An empty name means that the name stays, so it is passed as undefined.
      const changes = { id: id!, expectedVersion: known.version, name: name || undefined }
      // The last intentSummary overrides the one from values, turning null into undefined. An
      // empty string passes through as a given value.
      updatePlotline(connection, { ...changes, ...values, intentSummary: intentSummary ?? undefined })
      return [{ kind: 'plotline', id: id!, name: name || known.name }]
    },
  })

/**
 * Resolves the source chapter and builds the card for a proposal.
 */
function findProposal(connection: Connection, scope: ToolScope, projectId: string, line: Input) {
  const chapterId = resolveMention(connection, scope, line.sourceChapterId!, 'chapter')
  const chapter = readChapter(connection, chapterId)
  // Also catches a chapter that could not be read, because undefined never equals the project id.
  if (chapter?.projectId !== projectId)
    throw new DocumentError('INVALID_REFERENCE', 'Choose a chapter in the current novel.')
  // The chapter at the writing frontier itself is still allowed; one behind it is refused, since
  // it counts as not yet written.
  if (comparePlaces(chapter, getWritingFrontierOrder(connection, projectId)) > 0)
    throw new DocumentError('INVALID_REFERENCE', 'Choose an already written chapter in this novel.')
  const fields: ChangedField[] = [
    { field: 'source', after: `${chapter.orderIndex} · ${chapter.title}` },
    { field: 'meaning', after: line.entrySummary! },
    ...fieldsOf(line),
  ]
  const things = [{ kind: 'plotline' as const, name: line.name!, fields }]
  return { chapterId, basis: [], change: { action: 'propose' as const, things } }
}

/**
 * Both names go through comparableName, so spellings that it treats as equal block each other.
 */
function assertNotProposed(connection: Connection, projectId: string, name: string): void {
  const pending = listPendingPlotlineProposals(connection, projectId)
  if (pending.some((known) => comparableName(known) === comparableName(name)))
    throw new DocumentError(
      'PENDING_AUTHOR_PROPOSAL',
      'The author must resolve the matching proposal in the project UI.',
    )
}

/**
 * The view name is put into the SQL directly because a bound parameter cannot stand for a table;
 * pass only fixed names, as the callers here do. Without matching rows the result is 0.
 */
const countOf = (connection: Connection, view: string, plotlineId: string): number =>
  connection
    .prepare(`SELECT count(*) FROM ${view} WHERE plotline_id = ? AND deleted_at IS NULL`)
    .pluck()
    .get(plotlineId) as number

/**
 * Builds the card's rows. Without a known plotline there are no earlier values and no name row, as
 * the name already heads the entry.
 */
function fieldsOf({ name, intentSummary, priority, tags }: Input, known?: Plotline): ChangedField[] {
  return [
    ...(known && name ? shownField('name', name, { before: known.name }) : []),
    ...shownField('intent', intentSummary, known && { before: known.intentSummary }),
    ...shownField('priority', priority, known && { before: known.priority }),
    ...shownField('tags', tags, known && { before: known.tags }),
  ]
}
