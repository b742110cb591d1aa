/*
 * Creates, updates or deletes volumes and chapters of the outline for the model. Raw input is
 * first put into shape by asMeant, then checked by the schema, whose cross-field rules the later
 * steps lean on with their non-null assertions. From it resolve turns refs into ids and builds
 * both the change to show and the intent, and write carries out that intent without looking at
 * refs again. An outline is replaced only if this model has seen the text that stands, which is
 * tracked through outlineText, hasSeenText and noteSeenText.
 */
import { z } from 'zod'
import type { ChangedField, ChangeNote, WorldChange } from '../../../../shared/assistant/index.ts'
import { asObject } from '../../../../shared/assistant/tool-input/index.ts'
import { parsedJson } from '../../../../shared/json.ts'
import { DocumentError, resolveAgentProjectId, resolveMention } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import {
  completeCreateNovelCommand,
  CREATE_NOVEL,
  getActiveAgentCommand,
  getBrief,
  pitchUpdate,
} from '../../../assistant/record/index.ts'
import { broadcastToAllWindows } from '../../../ipc/index.ts'
import {
  createChapters,
  createOutlineNode,
  requireChapter,
  updateChapter,
  updateOutlineNode,
} from '../../../novel/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import { findProjectCharacter } from '../../../story/index.ts'
import {
  deleteOutlineWithReview,
  previewOutlineDeletion,
  type ReviewedDeletion,
} from '../../documents/kinds/outline/delete-outline.ts'
import { outlinePath, readVolumeRow } from '../../documents/kinds/outline/outline-documents.ts'
import { shownField } from '../fields.ts'
import { ChangedObjectsError, type NamedObject, resolveObjects } from '../objects.ts'
import { addIssues, isGiven } from '../rules.ts'
import { hasSeenText, noteSeenText, outlineText } from '../whole-texts.ts'
import { defineWorldTool, type WorldIntent, type WrittenObject } from '../write.ts'

/**
 * The tool's description names this number to the model, so the two change together.
 */
const MAX_ITEMS = 100
const handle = z.string().min(1).max(128).nullish()

/**
 * Titles are trimmed before the rules below run, so a title of blanks arrives there as '' and is
 * refused on create.
 */
const itemInput = z.strictObject({
  ref: handle,
  title: z.string().trim().max(300).nullish(),
  summary: z.string().max(20_000).nullish(),
  estimatedWordCount: z.int().min(0).max(10_000_000).nullish(),
  povAssetId: handle,
})
type Item = z.infer<typeof itemInput>

/**
 * The object is strict, so an unknown field is an error. That is why asMeant has to fold
 * outlineSummary into summary beforehand.
 */
const input = z
  .strictObject({
    action: z.enum(['create', 'update', 'delete']),
    kind: z.enum(['volume', 'chapter']),
    parentId: handle,
    items: z.array(itemInput).min(1).max(MAX_ITEMS),
    cascade: z.boolean().nullish(),
    completeNovelSetup: z.boolean().nullish(),
  })
  .superRefine(({ action, kind, parentId, items, cascade, completeNovelSetup }, context) => {
    const isCreated = action === 'create'
    const isDeleted = action === 'delete'
    // Each row holds when it is broken, which field it concerns and what the model is told. A
    // delete of two volumes without cascade breaks two of them, one for items and one for cascade.
    addIssues(context, [
      [
        !!completeNovelSetup && !(isCreated && kind === 'chapter'),
        'completeNovelSetup',
        'Complete novel setup only with the final chapter creation batch.',
      ],
      [isDeleted && items.length !== 1, 'items', 'Delete one node at a time.'],
      [
        isDeleted && kind === 'volume' && !isGiven(cascade),
        'cascade',
        'Explicitly choose whether to delete children.',
      ],
      [!isDeleted && !!cascade, 'cascade', 'Deletion fields are only for delete.'],
      [isCreated && kind === 'chapter' && !parentId, 'parentId', 'Use a volume ref from list_outline_nodes.'],
      [
        !isCreated && !!parentId,
        'parentId',
        'Only the author moves chapters between volumes. Omit parentId.',
      ],
      [kind === 'volume' && !!parentId, 'parentId', 'Volumes stand beside each other. Omit parentId.'],
    ])
    for (const [index, { ref, title, summary, estimatedWordCount, povAssetId }] of items.entries()) {
      // The viewpoint is left out of this count because it is settled at creation: an update that
      // brings nothing else has no change to make.
      const changes = [title, summary, estimatedWordCount].some(isGiven)
      addIssues(
        context,
        [
          [isCreated && !title, 'title', 'A title is required.'],
          [isCreated && !!ref, 'ref', 'Omit ref for a new node.'],
          [!isCreated && !ref, 'ref', 'Use the ref from list_outline_nodes or list_chapters.'],
          [action === 'update' && !changes, 'ref', 'Update needs a changed field.'],
          [!isCreated && !!povAssetId, 'povAssetId', 'POV can only be set at chapter creation here.'],
          [isDeleted && changes, 'title', 'Delete takes only ref.'],
          [kind === 'volume' && !!povAssetId, 'povAssetId', 'Only chapters have a POV.'],
        ],
        ['items', index],
      )
    }
  })
type Input = z.infer<typeof input>

/**
 * What is filled depends on the action. Only a create under a volume has volumeId, only updates
 * and deletes have an id on their items, and only a delete has deletion, which is how write tells
 * it apart.
 */
interface OutlineIntent extends WorldIntent {
  projectId: string
  action: Input['action']
  kind: Input['kind']
  volumeId?: string
  items: (Item & { id?: string })[]
  deletion?: ReviewedDeletion
  /** The novel stands with these chapters. */
  isComplete: boolean
}

const UNSEEN =
  'summary is replaced as a whole, and you have not seen what stands there. Review it, then send old and new text.'

export const manageOutlineNodes = (scope: ToolScope) =>
  defineWorldTool<Input, OutlineIntent>(scope, {
    description:
      "Create, update or delete up to 100 volumes or chapters. Volumes come first: a chapter's parentId is its volume's ref. summary is the outline: who wants what, what happens, what is different afterwards. Delete one at a time and say with cascade whether what it holds goes, too. completeNovelSetup true goes with the last batch of chapters of a new novel.",
    input,
    prepare: asMeant,
    // Settles everything that can be refused before anything is written: refs, repeated nodes and
    // unseen outlines. Each of the three actions returns its own intent.
    resolve(connection, { action, kind, parentId, items, cascade, completeNovelSetup }) {
      const projectId = resolveAgentProjectId(connection, scope)
      // The flag counts only while this session's command is making this very project. Otherwise
      // it is dropped without an error and the chapters are created as usual.
      const isComplete = !!completeNovelSetup && isBeingMade(connection, scope, projectId)
      const intent = { projectId, action, kind, isComplete }
      if (action === 'create') {
        // The schema demands parentId for new chapters and forbids it for volumes, so a volume is
        // found here exactly when chapters are made.
        const volume = parentId ? findVolume(connection, scope, projectId, parentId) : undefined
        const named = volume ? [volume] : []
        // The model's ref for the viewpoint gives way to the character's id, and the name is kept
        // beside it for display. Without a viewpoint neither key is set, and the check for
        // 'viewpoint' in item below depends on that.
        const resolved = items.map(({ povAssetId, ...item }) => {
          const viewpoint = povAssetId && findViewpoint(connection, scope, projectId, povAssetId)
          if (viewpoint) named.push({ kind: 'asset', id: viewpoint.id, name: viewpoint.name })
          return { ...item, ...(viewpoint && { povAssetId: viewpoint.id, viewpoint: viewpoint.name }) }
        })
        const things = resolved.map((item) => ({
          kind,
          name: item.title!,
          fields: [
            ...fieldsOf(item),
            ...('viewpoint' in item ? [{ field: 'viewpoint', after: item.viewpoint } as const] : []),
          ],
        }))
        // The note about the pitch needs both a novel that is being completed and a brief in this
        // session.
        const notes: ChangeNote[] = [
          ...(volume ? [{ note: 'within', volume: volume.name } as const] : []),
          ...(isComplete && getBrief(connection, scope.sessionId) ? [{ note: 'pitchIsKept' } as const] : []),
        ]
        const change = { action, things, notes }
        // New nodes replace nothing that stands, so basis is empty. The volume and the characters
        // they point to go into named instead.
        return { ...intent, basis: [], named, volumeId: volume?.id, items: resolved, change }
      }
      // The schema has refused any update or delete without a ref.
      const refs = items.map(({ ref }) => ref!)
      // Its revision rises with its story record, too. Whoever knows its outline may change that.
      const isKnown = ({ id, view }: { id: string; view: object }) =>
        kind === 'chapter' &&
        hasSeenText(connection, scope, outlineText(id, (view as { summary: string | null }).summary ?? ''))
      // The result runs parallel to items: ids, stored nodes and summaries below are all matched
      // by index.
      const basis = resolveObjects(connection, scope, projectId, kind, refs, { isKnown })
      // Compares ids, since two different refs may lead to one node. Three items on two nodes give
      // a set of 2 against 3 and are refused; otherwise both would be shown against the same old
      // values, and the later would be written over the earlier.
      if (new Set(basis.map(({ id }) => id)).size < basis.length)
        throw new DocumentError('VALIDATION_FAILED', 'Each node may appear only once per batch.')
      const resolved = items.map((item, index) => ({ ...item, id: basis[index]!.id }))
      // A delete has exactly one item by the schema, so index 0 is the whole batch. For a volume
      // cascade has been chosen outright; a chapter may come without it and gets false.
      if (action === 'delete') {
        const path = outlinePath(projectId, `${kind}-outline`, basis[0]!.id)
        const { impact, ...deletion } = previewOutlineDeletion(connection, scope, path, cascade ?? false)
        const change = deletionOf(kind, impact)
        // What the author approves is the whole impact, which has a revision of its own.
        return { ...intent, basis: [], items: resolved, deletion, change }
      }
      // Read from the store and not from the model's view, so that the old values shown and the
      // seen check both rest on what stands now.
      const known = resolved.map(({ id }) => readNode(connection, projectId, kind, id))
      // Asks only about items that bring a summary. In a batch of three where one sends a new
      // outline and two send titles, that one alone must have been seen. This differs from isKnown
      // above, which concerns the revision of a chapter: here even a current ref does not do if
      // its outline was never read.
      const unseen = basis.filter(({ id }, index) => {
        const text = outlineText(id, known[index]!.summary)
        return isGiven(items[index]!.summary) && !hasSeenText(connection, scope, text)
      })
      // One unseen outline refuses the whole batch, and the error carries just the nodes
      // concerned.
      if (unseen.length) throw new ChangedObjectsError(projectId, unseen, UNSEEN)
      const things = resolved.map((item, index) => {
        const node = known[index]!
        return { kind, name: node.title, fields: fieldsOf(item, node) }
      })
      return { ...intent, basis, items: resolved, change: { action, things } }
    },
    // The copies that are kept of them would be empty.
    deletesTextsOf: ({ deletion }) => deletion?.affectedChapters.map(({ id }) => id) ?? [],
    // Uses the answer from resolve, as by now the command may be completed and isBeingMade would
    // say no.
    tell: (_connection, { isComplete }) => (isComplete ? { isSetUp: true } : {}),
    // The brief is read afresh so that the windows get its sections as they now are. A session
    // without one sends nothing.
    announce({ isComplete }) {
      const brief = isComplete && scope.database.read((db) => getBrief(db, scope.sessionId))
      if (brief) broadcastToAllWindows('pitchBriefUpdated', pitchUpdate(scope.sessionId, brief.sections))
    },
    // Returns what was written in the order of the items. Ids come from the intent, or from the
    // store for new nodes.
    write(connection, { projectId, action, kind, volumeId, items, deletion, change, isComplete }, call) {
      if (deletion) {
        deleteOutlineWithReview(connection, scope, deletion)
        return [{ kind, id: items[0]!.id!, name: change.things[0]!.name, deleted: true }]
      }
      // Both ways yield one entry per item, and the loop below pairs them by index. For chapters
      // this leans on createChapters giving its ids in the order it was given the chapters.
      const written = action === 'create' ? create() : items.map(update)
      // What the model wrote itself counts as seen, so it can revise the outline again without
      // listing it first. The text is read back because the mark must fit what was stored, not
      // what was sent.
      for (const [index, { id }] of written.entries())
        if (isGiven(items[index]!.summary))
          noteSeenText(connection, call, outlineText(id, readNode(connection, projectId, kind, id).summary))
      // Another call of the same answer may have said so, too.
      if (isComplete && isBeingMade(connection, scope, projectId))
        completeCreateNovelCommand(connection, scope.sessionId)
      return written

      // Volumes are made one by one, while chapters go to createChapters as one batch under the
      // same volume.
      function create(): WrittenObject[] {
        if (kind === 'volume')
          return items.map((item) => {
            // The title is set again because valuesOf types it as optional; the schema has made
            // sure of it for a create.
            const node = { projectId, nodeType: 'volume', ...valuesOf(item), title: item.title! } as const
            return { kind, id: createOutlineNode(connection, node).id, name: item.title! }
          })
        const chapters = items.map(({ povAssetId, ...item }) => {
          // Chapters keep their outline under outlineSummary, so summary is renamed here and in
          // update.
          const { summary: outlineSummary, ...values } = valuesOf(item)
          // The kind of viewpoint and its character go together: either both are set or neither
          // is.
          const pov = povAssetId ? { povType: 'single' as const, povAssetId } : {}
          return { ...values, outlineSummary, volumeId, ...pov }
        })
        return createChapters(connection, projectId, chapters).map((id) => chapterOf(connection, id))
      }

      // An update may leave out the title, so the name told back is taken from the stored node.
      function update({ id, ...item }: OutlineIntent['items'][number]): WrittenObject {
        const { summary, ...values } = valuesOf(item)
        if (kind === 'volume') {
          const { title } = updateOutlineNode(connection, id!, { ...values, summary })
          return { kind, id: id!, name: title }
        }
        updateChapter(connection, { id: id!, ...values, outlineSummary: summary })
        return chapterOf(connection, id!)
      }
    },
  })

/**
 * Mends input before the schema sees it, and leaves what it can't mend as it was so that the
 * schema reports it. Items sent as the text '[{"title":"Rain"}]' become a list, and a single
 * object becomes a list of one.
 */
function asMeant(input: unknown): unknown {
  const fields = asObject(input)
  if (!fields) return input
  const { items, ...rest } = withoutNullReferences(fields)
  const given = unpacked(items)
  const list = asObject(given) ? [given] : given
  // Hands back the items as they came, not the unpacked value, so the error speaks of what the
  // model sent.
  if (!Array.isArray(list)) return { ...rest, items }
  return { ...rest, items: list.map((item, index) => withOneSummary(item, index, fields.action)) }
}

/** Some models put a list or an object into a text once more. */
const unpacked = (value: unknown): unknown =>
  typeof value === 'string' ? (parsedJson(value) ?? value) : value

/** Models that must name every field write the word where they mean nothing. */
const withoutNullReferences = (fields: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(fields).filter(([name, value]) => value !== 'null' || !REFERENCES.has(name)),
  )

/**
 * Only these fields lose the word 'null'. A title or summary that reads 'null' stays, since it may
 * be meant.
 */
const REFERENCES: ReadonlySet<string> = new Set(['parentId', 'ref', 'povAssetId'])

/** Models know the outline of a chapter by the name that documents give it, too. Of a new one both texts are kept. */
function withOneSummary(given: unknown, index: number, action: unknown): unknown {
  // The item itself may be a text that holds an object, even inside a proper list.
  const item = asObject(unpacked(given))
  if (!item) return given
  const { summary, outlineSummary, ...rest } = withoutNullReferences(item)
  // Trimmed and put into a set, so the same outline under both names counts once.
  const texts = new Set([summary, outlineSummary].filter(isGiven).map((text) => String(text).trim()))
  // An update replaces the whole outline, and nothing tells which of two texts is the intended
  // one. The error is a ZodError with the item's path, so it looks like one from the schema.
  if (action === 'update' && texts.size > 1) {
    const message = 'Conflicting summary and outlineSummary; provide one intended summary.'
    throw new z.ZodError([{ code: 'custom', path: ['items', index, 'summary'], message, input: item }])
  }
  // On a create 'Rain falls.' and 'She leaves.' become one text with a blank line between. Without
  // any text the key is left out altogether, which means no change to the outline.
  return texts.size ? { ...rest, summary: [...texts].filter(Boolean).join('\n\n') } : rest
}

/**
 * Asked in resolve and again in write: two calls of one answer can both be resolved while the
 * command is active, and only the first to be written may complete it.
 */
const isBeingMade = (connection: Connection, { sessionId }: ToolScope, projectId: string): boolean => {
  const command = getActiveAgentCommand(connection, sessionId)
  return command?.name === CREATE_NOVEL && command.projectId === projectId
}

/**
 * The title is read along with the id because the note on where chapters go names the volume.
 */
function findVolume(connection: Connection, scope: ToolScope, projectId: string, ref: string): NamedObject {
  const id = resolveMention(connection, scope, ref, 'volume')
  return { kind: 'volume', id, name: readVolumeRow(connection, projectId, id).title }
}

/**
 * A ref to an asset may lead to something other than a character, so the id is looked up among
 * this project's characters and refused if it isn't one.
 */
function findViewpoint(connection: Connection, scope: ToolScope, projectId: string, ref: string) {
  const character = findProjectCharacter(
    connection,
    projectId,
    resolveMention(connection, scope, ref, 'asset'),
  )
  if (!character)
    throw new DocumentError('INVALID_REFERENCE', 'A chapter is told through a character of this novel.')
  return character
}

/**
 * An empty title counts as not given, but '' as a summary and 0 as a word count are kept: they are
 * how an outline is emptied and an estimate taken back.
 */
const valuesOf = ({ title, summary, estimatedWordCount }: Item) => ({
  title: title || undefined,
  summary: summary ?? undefined,
  estimatedWordCount: estimatedWordCount ?? undefined,
})

/** The model hears which number a chapter has got. */
function chapterOf(connection: Connection, id: string): WrittenObject {
  const { title, orderIndex } = requireChapter(connection, id)
  return { kind: 'chapter', id, name: title, number: orderIndex }
}

/**
 * The common shape of volumes and chapters, so that comparing and showing them needs no case for
 * each kind.
 */
interface StoredNode {
  title: string
  summary: string
  estimatedWordCount: number
}

/**
 * Chapters come with named properties, volumes as a raw row whose summary and estimate may be
 * null. Those become '' and 0, as in the list the model reads, so an outline seen there is
 * recognised here.
 */
function readNode(connection: Connection, projectId: string, kind: Input['kind'], id: string): StoredNode {
  if (kind === 'chapter') {
    const { title, outlineSummary: summary, estimatedWordCount } = requireChapter(connection, id)
    return { title, summary, estimatedWordCount }
  }
  const { title, summary, estimated_word_count: words } = readVolumeRow(connection, projectId, id)
  return {
    title,
    summary: (summary as string | null) ?? '',
    estimatedWordCount: (words as number | null) ?? 0,
  }
}

/**
 * With a known node each field carries its old value. For a new one there is none, and the title
 * is left out because it already stands as the name of the thing.
 */
function fieldsOf({ title, summary, estimatedWordCount }: Item, known?: StoredNode): ChangedField[] {
  return [
    ...(known && title ? shownField('name', title, { before: known.title }) : []),
    ...shownField('outline', summary, known && { before: known.summary }),
    ...shownField('words', estimatedWordCount, known && { before: known.estimatedWordCount }),
  ]
}

function deletionOf(
  kind: Input['kind'],
  { target, chapters, names }: ReturnType<typeof previewOutlineDeletion>['impact'],
): WorldChange {
  // The chapters that go are listed for a volume only. For a chapter the thing itself already
  // names it, and an empty list drops the note.
  const titles = kind === 'volume' ? chapters.map(({ title }) => title) : []
  return {
    action: 'delete',
    things: [{ kind, name: target.title, fields: [] }],
    notes: [
      ...(titles.length ? [{ note: 'chaptersGo', titles } as const] : []),
      ...(names.plansOf.length ? [{ note: 'stillPlanned', conversations: names.plansOf } as const] : []),
      ...(names.proposals.length ? [{ note: 'proposalsRest', names: names.proposals } as const] : []),
      { note: 'comesBack' },
    ],
  }
}
