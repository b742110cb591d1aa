/*
 * Translates the arguments and the result of a stored tool call into changes of one common shape:
 * an action and the things it touched, each with a kind, a name and fields. `worldChangesOf` looks
 * the tool up in a table whose entries pick out the records and hand them to helpers for assets,
 * outline nodes, memories or skills. Most fields pass through `fieldsOf`, which leaves out what
 * says nothing. Everything comes from the call alone, so some things still carry ids or an empty
 * name afterwards.
 */
import type { ChangedField, ChangedThing, WorldChange } from '../../../../shared/assistant/index.ts'
import { isRecord } from '../../../../shared/json.ts'
import { ASSET_OWN_TEXTS, ASSET_TYPES } from '../../../../shared/story/index.ts'
import { recordsOf, textOf } from '../result.ts'

type Fields = Record<string, unknown>

/** What a call has asked for, and what came of it. */
export interface Told {
  args: Fields
  result: Fields
}

/** What an earlier call did to the novel and its world; nothing for a call that did something else, or was cut off. */
export function worldChangesOf(toolName: string, told: Told): WorldChange[] {
  // `hasOwn` keeps a tool name such as `toString` from reaching what the table inherits. Changes
  // without things are dropped, so a call whose records had no usable name gives an empty list.
  const changes = Object.hasOwn(CHANGES, toolName) ? CHANGES[toolName]!(told) : []
  return changes.filter(({ things }) => things.length > 0)
}

const create = (...things: ChangedThing[]): WorldChange => ({ action: 'create', things })

/**
 * An entry may return changes without things, since `worldChangesOf` filters them out.
 */
const CHANGES: Record<string, (told: Told) => WorldChange[]> = {
  create_assets: ({ args }) => [create(...assetsOf(args.assets))],
  create_world_and_entities({ args }) {
    const entities = recordsOf(args.entities)
    // An entity is referred to by its draft id, or by its name where it has none; of two with the
    // same reference the later wins. For a draft `m` named Mei, the reference `m` gives Mei, while
    // `Mei` finds nothing.
    const nameOf = (ref: unknown) =>
      textOf(entities.findLast(({ draftId, name }) => (textOf(draftId) ?? name) === ref)?.name)
    const relations = recordsOf(args.relations).flatMap((relation): ChangedThing[] => {
      const source = nameOf(relation.sourceRef ?? relation.sourceDraftId)
      const target = nameOf(relation.targetRef ?? relation.targetDraftId)
      const name = `${source} → ${target}`
      // Both ends must have a name, or the text built above would contain `undefined`.
      return source && target
        ? [{ kind: 'relationship', name, fields: fieldsOf({ relation: relation.label }) }]
        : []
    })
    const memories = recordsOf(args.memories).flatMap(({ content }): ChangedThing[] => memoryOf(content))
    return [create(...assetsOf(entities), ...relations, ...memories)]
  },
  update_asset: updatedAsset,
  update_asset_status: updatedAsset,
  create_initial_outline({ args }) {
    // `outline` is read only when `volumes` is absent altogether.
    const volumes = recordsOf(args.volumes === undefined ? args.outline : args.volumes)
    return [create(...volumes.flatMap(volumeOf))]
  },
  create_chapters: ({ args }) => [
    create(...recordsOf(args.chapters).map((node, index) => nodeOf('chapter', node, index))),
  ],
  upsert_outline: outlineOf,
  upsert_outline_nodes: outlineOf,
  create_outline_nodes: outlineOf,
  update_outline_nodes: outlineOf,
  propose_plotline({ args, result }) {
    const name = textOf(result.suggestedName) ?? textOf(args.suggestedName) ?? textOf(args.name)
    const fields = fieldsOf({ meaning: args.entrySummary ?? args.summary ?? result.note })
    return name ? [{ action: 'propose', things: [{ kind: 'plotline', name, fields }] }] : []
  },
  upsert_memory({ args, result }) {
    // A mode of `revised` or `created` in the result decides. Without either, a memory id in the
    // arguments makes it an update.
    const isRevised =
      result.mode === 'revised' || (result.mode !== 'created' && textOf(args.memoryId) !== undefined)
    return [{ action: isRevised ? 'update' : 'create', things: memoryOf(args.content) }]
  },
  create_skill: (told) => [skillOf('create', told)],
  update_skill: (told) => [skillOf('update', told)],
  delete_skill: (told) => [skillOf('delete', told)],
  // One tool did both, so the arguments decide: a name or a whole body counts as creating, edits
  // or a description alone as updating.
  upsert_skill: (told) => [
    skillOf((textOf(told.args.name) ?? textOf(told.args.bodyMarkdown)) ? 'create' : 'update', told),
  ],
}

/** Only what was said counts: a number is a text here, and an empty text is none. */
function fieldsOf(given: Partial<Record<ChangedField['field'], unknown>>): ChangedField[] {
  // The fields keep the order in which they were given, and `updatedAsset` relies on that. The
  // number 0 becomes the text `0` and stays.
  return Object.entries(given).flatMap(([field, value]) => {
    const after = typeof value === 'number' ? String(value) : textOf(value)
    return after ? [{ field: field as ChangedField['field'], after }] : []
  })
}

/**
 * Only the given type is put in lower case. What matches no known type, a missing one included,
 * becomes `custom`.
 */
const kindOf = (type: unknown) =>
  ASSET_TYPES.find((known) => known === String(type).toLowerCase()) ?? 'custom'

const assetsOf = (assets: unknown): ChangedThing[] =>
  recordsOf(assets).flatMap(({ name, type, coreSetting }) => {
    const known = textOf(name)
    return known ? [{ kind: kindOf(type), name: known, fields: fieldsOf({ setting: coreSetting }) }] : []
  })

/**
 * The trimmed content itself serves as the name, so a memory of nothing but blanks gives no thing.
 */
function memoryOf(content: unknown): ChangedThing[] {
  const name = textOf(content)?.trim()
  return name ? [{ kind: 'memory', name, fields: [] }] : []
}

function updatedAsset({ args, result }: Told): WorldChange[] {
  // An id in the arguments or a name in the result is enough to tell of a change.
  if (!textOf(args.assetId) && !textOf(result.name)) return []
  const { name, tags, importance, supplementarySettings: notes } = args
  const { taboos, travelNotes, limitations, exceptions } = args
  // `??` skips only null and undefined, so a sort value of 0 is still told when there is no text.
  const occurredAtText = textOf(args.occurredAtText) ?? args.occurredAtSort
  // The order counts: the first of these texts that was given decides the kind below. With
  // `taboos` and `exceptions` it is `taboos`.
  const ownTexts = fieldsOf({ taboos, travelNotes, limitations, exceptions, occurredAtText })
  // A call named no kind; what it changed tells it.
  const [type] = Object.entries(ASSET_OWN_TEXTS).find(([, field]) => field === ownTexts[0]?.field) ?? []
  const fields = fieldsOf({
    name,
    tags: Array.isArray(tags) ? tags.filter(textOf).join(', ') : undefined,
    importance,
    notes,
  })
  // A name in the arguments is one of the changed fields, not what the thing goes by. That comes
  // from the result, or stays empty for `useNamedChange` to deal with.
  const thing = { kind: kindOf(type), name: textOf(result.name) ?? '', fields: [...fields, ...ownTexts] }
  return [{ action: 'update', things: [thing] }]
}

/** Without a title it goes by its place. Its volume and the one through whose eyes it is told are named by their ids. */
const nodeOf = (kind: 'volume' | 'chapter', node: Fields, index: number): ChangedThing => ({
  kind,
  name: textOf(node.title) ?? `#${index + 1}`,
  fields: [
    ...fieldsOf({
      outline: node.summary ?? node.outlineSummary,
      words: node.estimatedWordCount,
      volume: node.volumeId ?? node.parentId,
      viewpoint: node.povAssetId,
    }),
    ...emptiedOf(node),
  ],
})

/** Only of what was there before something can have been taken away. */
function emptiedOf(node: Fields): ChangedField[] {
  if (textOf(node.id) === undefined) return []
  // Null or an empty text means emptied, while an absent member is undefined and means untouched.
  // `{ id: 'n', summary: '' }` gives an `outline` field without `after`.
  const isEmptied = (name: string) => node[name] === null || node[name] === ''
  return [
    ...(isEmptied('summary') || isEmptied('outlineSummary') ? [{ field: 'outline' as const }] : []),
    ...(isEmptied('povAssetId') ? [{ field: 'viewpoint' as const }] : []),
  ]
}

/**
 * The volume comes first, then its chapters. These are counted anew in each volume, so an untitled
 * first chapter is `#1` in every one.
 */
const volumeOf = (volume: Fields, index: number): ChangedThing[] => [
  nodeOf('volume', volume, index),
  ...recordsOf(volume.chapters).map((chapter, place) => nodeOf('chapter', chapter, place)),
]

/** One call could add some nodes and change others. */
function outlineOf({ args }: Told): WorldChange[] {
  // The first of the two that is an array is taken, even an empty one. Only without either are
  // `volumes` and `chapters` read.
  const list = [args.updates, args.nodes].find(Array.isArray)
  // The node is spread after the default, so a `nodeType` of its own wins.
  const nodes = list
    ? recordsOf(list)
    : [
        ...recordsOf(args.volumes).map((node) => ({ nodeType: 'volume', ...node })),
        ...recordsOf(args.chapters).map((node) => ({ nodeType: 'chapter_node', ...node })),
      ]
  // What is not a `volume` is taken for a chapter. The index counts the whole list before it is
  // split, so an untitled node is named by its place in the call.
  const things = nodes.map((node: Fields, index) => ({
    isKnown: textOf(node.id) !== undefined,
    thing: nodeOf(node.nodeType === 'volume' ? 'volume' : 'chapter', node, index),
  }))
  // Updates come before additions, whatever their order in the call.
  return [true, false].map((isKnown) => ({
    action: isKnown ? 'update' : 'create',
    things: things.flatMap((one) => (one.isKnown === isKnown ? one.thing : [])),
  }))
}

function skillOf(action: 'create' | 'update' | 'delete', { args, result }: Told): WorldChange {
  const name = [result.title, args.displayName, args.name, args.skillId].map(textOf).find(Boolean)
  const hunks = recordsOf(args.edits)
  // All edits become one pair of texts with blank lines between the passages. A missing member
  // counts as empty, which keeps both sides in step.
  const joined = (member: string) => hunks.map((hunk) => textOf(hunk[member]) ?? '').join('\n\n')
  // An edit of the description takes precedence over a whole one.
  const told = isRecord(args.descriptionEdit) ? args.descriptionEdit.newText : args.description
  const fields = fieldsOf({ description: told, body: args.bodyMarkdown ?? args.content })
  // A call with both a whole body and edits gets two `body` fields, the whole one first.
  const edited: ChangedField[] =
    hunks.length > 0 ? [{ field: 'body', before: joined('oldText'), after: joined('newText') }] : []
  return { action, things: name ? [{ kind: 'skill', name, fields: [...fields, ...edited] }] : [] }
}
