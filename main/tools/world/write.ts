import type { z } from 'zod'
import { namedThings, type ToolArtifactRef, type WorldChange } from '../../../shared/assistant/index.ts'
import {
  DocumentError,
  type DomainOperation,
  frozenToolIntent,
  mutationIdentity,
  observeObject,
  readDomainOperationReceipt,
  storedToolIntent,
  withDomainOperationReceipt,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { requireRun, type ToolInstance } from '../../assistant/record/index.ts'
import { awaitChapterTexts } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { defineTool, type ProposedChange, type ToolDefinition } from '../catalogue/tool.ts'
import { documentPath } from '../documents/paths.ts'
import {
  ChangedObjectsError,
  findCurrent,
  isAsKnown,
  isStillCalled,
  type NamedObject,
  refuseAsChanged,
  type WorldObject,
} from './objects.ts'

/** What a call means: worked out once, shown to the author, and written as it is. */
export interface WorldIntent {
  /** Null where there is no novel yet. */
  projectId: string | null
  /** What it changes, as it was when the author was asked. */
  basis: readonly WorldObject[]
  /** What the card names beside that: the author has decided with these names before their eyes. */
  named?: readonly NamedObject[]
  change: WorldChange
}

export interface WrittenObject extends Omit<WorldObject, 'revision'> {
  name: string
  deleted?: true
  assetType?: string
  /** Of a chapter. */
  number?: number
}

interface WorldWriter<Input, Intent extends WorldIntent> {
  description: string
  input: z.ZodType<Input>
  prepare?: (input: unknown) => unknown
  /** Turns handles into ids and fills in what no model has to say. Refuses whatever can't be done: nobody is asked then. */
  resolve(connection: Connection, input: Input, call: ToolInstance): Intent
  /** The chapters that go along: their texts must be here first. */
  deletesTextsOf?: (intent: Intent) => readonly string[]
  /** What the model hears when something is no longer as it was shown. */
  outdated?: string
  /** Beside what the tool's row says. */
  asks?: (intent: Intent) => ProposedChange['asks']
  /** All of it, or nothing: whatever throws takes the rest back. */
  write(connection: Connection, intent: Intent, call: ToolInstance): WrittenObject[]
  /** What the model should know of a change beyond the names of what it has touched. */
  tell?: (connection: Connection, intent: Intent, written: readonly WrittenObject[]) => object
  /** Once all of it is stored. */
  announce?: (intent: Intent) => void
}

interface Receipt {
  ok: true
  status: 'committed' | 'pending_author'
  action: WorldChange['action']
  projectId: string | null
  title: string
  items: (WrittenObject & { ref?: string; revision?: string })[]
  /** From which revision to which this call has brought what it changed. */
  raised: { id: string; from: string; to: string }[]
  change: WorldChange
  modelView: object
}

type Prepared<Intent> = { intent: Intent } | { done: Receipt }

const OUTDATED = 'The object changed. Review its current state and retry.'
const CHANGED_SINCE_APPROVED = 'The approved objects changed. Review their current state and retry.'

/** A tool that changes a novel's world. */
export function defineWorldTool<Input, Intent extends WorldIntent>(
  scope: ToolScope,
  writer: WorldWriter<Input, Intent>,
): ToolDefinition {
  const { description, input: schema, prepare, outdated = OUTDATED } = writer
  const prepared = (input: Input, call: ToolInstance): Promise<Prepared<Intent>> =>
    frozenToolIntent(scope.database, call, input, async () => {
      try {
        const resolve = (): Prepared<Intent> =>
          scope.database.read((connection) => {
            const done = readDomainOperationReceipt<Receipt>(connection, operationOf(connection, call, input))
            return done && stillHolds(connection, scope, done)
              ? { done }
              : { intent: writer.resolve(connection, input, call) }
          })
        const plan = resolve()
        const chapterIds = ('intent' in plan && writer.deletesTextsOf?.(plan.intent)) || []
        if (chapterIds.length === 0) return plan
        await awaitChapterTexts(scope.database, chapterIds, 'deletion')
        return resolve()
      } catch (error) {
        return refuseAsChanged(scope, call, error, outdated)
      }
    })

  return defineTool<Input>({
    description,
    input: schema,
    prepare,
    async target(input, call) {
      const plan = await prepared(input, call)
      if ('done' in plan) return { asks: 'never' }
      const { projectId, change } = plan.intent
      return {
        path: documentPath('app', ['projects', ...(projectId ? [projectId] : [])], true),
        title: titleOf(change),
        change,
        asks: writer.asks?.(plan.intent),
      }
    },
    async run(input, context) {
      const { call } = context
      const plan = await prepared(input, call)
      if ('done' in plan) return { ...plan.done, modelView: { ...plan.done.modelView, alreadySaved: true } }
      const { intent } = plan
      const receipt = await context
        .write((connection) =>
          withDomainOperationReceipt(
            connection,
            operationOf(connection, call, input),
            () => {
              assertAsApproved(connection, scope, call, intent)
              const written = writer.write(connection, intent, call)
              return receiptOf(connection, scope, intent, written, writer.tell?.(connection, intent, written))
            },
            (known) => stillHolds(connection, scope, known),
          ),
        )
        .catch((error: unknown) => refuseAsChanged(scope, call, error, CHANGED_SINCE_APPROVED))
      writer.announce?.(intent)
      return receipt
    },
    async review(_input, call) {
      try {
        scope.database.read((connection) => {
          const plan = storedToolIntent<Prepared<Intent>>(connection, call)
          if (call.lifecycleStatus === 'approval_required' && plan && 'intent' in plan)
            assertAsApproved(connection, scope, call, plan.intent)
        })
      } catch (error) {
        if (error instanceof ChangedObjectsError) return { status: 'conflict' }
        throw error
      }
      // The card shows the change by itself.
      return { status: 'unavailable' }
    },
    artifacts: ({ items, projectId }) => artifactsOf(items as Receipt['items'], projectId as string | null),
  })
}

/**
 * The same input for the same message of the author's is the same change: a run that goes on after a crash does nothing
 * twice.
 */
function operationOf(connection: Connection, call: ToolInstance, input: unknown): DomainOperation {
  const { runId, sessionId, toolName } = call
  const operationId = mutationIdentity(input, requireRun(connection, runId).userMessageId ?? runId)
  return { sessionId, toolName, operationId, request: { operationId } }
}

/** What was made is still there, what was changed still reads as it was left, what was deleted is still gone. */
const stillHolds = (
  connection: Connection,
  scope: ToolScope,
  { projectId, action, items }: Receipt,
): boolean =>
  items.every(({ kind, id, deleted, revision }) => {
    const now = findCurrent(connection, scope, projectId, { kind, id })
    if (deleted) return !now
    return now !== undefined && (action === 'create' || String(now.revision) === revision)
  })

/** Nobody writes over a change that its author has not seen; what other calls of the same answer did was approved with it. */
function assertAsApproved(
  connection: Connection,
  scope: ToolScope,
  call: ToolInstance,
  { projectId, basis, named = [] }: WorldIntent,
): void {
  if (projectId && !findCurrent(connection, scope, projectId, { kind: 'project', id: projectId }))
    throw new DocumentError('PROJECT_UNAVAILABLE', 'The novel was deleted.')
  const raised = raisedBeside(connection, call)
  const isOutdated = (object: WorldObject) => {
    const now = String(findCurrent(connection, scope, projectId, object)?.revision)
    let { revision } = object
    for (const { id, from, to } of raised) if (id === object.id && from === revision) revision = to
    return !isAsKnown({ ...object, revision }, now)
  }
  const isCalledOtherwise = (object: NamedObject) =>
    !raised.some(({ id }) => id === object.id) && !isStillCalled(connection, scope, projectId, object)
  const changed = [...basis.filter(isOutdated), ...named.filter(isCalledOtherwise)]
  if (changed.some((object) => !findCurrent(connection, scope, projectId, object)))
    throw new DocumentError('OBJECT_UNAVAILABLE', 'Some of this has been deleted meanwhile. List it again.')
  if (changed.length) throw new ChangedObjectsError(projectId, changed)
}

const raisedBeside = (connection: Connection, { runId, stepSequence }: ToolInstance): Receipt['raised'] =>
  (
    connection
      .prepare(
        `SELECT json_extract(payload_json, '$.result.raised') FROM ai_assistant_message_parts
         WHERE kind = 'tool' AND run_id = ? AND step_sequence = ?
           AND json_extract(payload_json, '$.result.raised') IS NOT NULL
         ORDER BY ordinal`,
      )
      .pluck()
      .all(runId, stepSequence) as string[]
  ).flatMap((json) => JSON.parse(json) as Receipt['raised'])

function receiptOf(
  connection: Connection,
  scope: ToolScope,
  { basis, change, ...intent }: WorldIntent,
  written: readonly WrittenObject[],
  told: object = {},
): Receipt {
  const made = written.find(({ kind }) => kind === 'project')
  const projectId = intent.projectId ?? made?.id ?? null
  const revisionOf = (object: Pick<WorldObject, 'kind' | 'id'>) => {
    const now = findCurrent(connection, scope, projectId, object)
    return now && String(now.revision)
  }
  const items = written.map((object) => {
    const revision = revisionOf(object)
    if (object.deleted || revision === undefined) return object
    return { ...object, revision, ref: observeObject(connection, scope, object.kind, object.id, revision) }
  })
  return {
    ok: true,
    // A proposal waits for its author.
    status: change.action === 'propose' ? 'pending_author' : 'committed',
    action: change.action,
    projectId,
    title: titleOf(change),
    items,
    raised: basis.flatMap((object) => {
      const to = revisionOf(object)
      return to === undefined ? [] : [{ id: object.id, from: object.revision, to }]
    }),
    change,
    modelView: {
      saved: true,
      items: items.map((item) => {
        const { name, number, deleted } = item
        return { ...('ref' in item && { ref: item.ref }), name, number, deleted }
      }),
      ...told,
    },
  }
}

const titleOf = (change: WorldChange): string =>
  namedThings(change)
    .map(({ name }) => name)
    .join(' · ')

/** What can be opened beside the conversation. */
const ARTIFACTS: Partial<Record<WorldObject['kind'], ToolArtifactRef['kind']>> = {
  project: 'project',
  asset: 'asset',
  relationship: 'project-relations',
  'relationship-history': 'project-relations',
  plotline: 'plotline',
  volume: 'outline',
  chapter: 'outline',
  skill: 'skill',
}

/** A page gets results shortened; with more links than this it would count wrongly. */
const MAX_LINKS = 15

function artifactsOf(items: readonly WrittenObject[], projectId: string | null): ToolArtifactRef[] {
  const links = items.flatMap(({ kind: written, id, name: title, deleted, assetType }) => {
    const kind = ARTIFACTS[written]
    if (deleted || !kind) return []
    const novel = projectId ?? undefined
    return { kind, id: kind === 'project-relations' ? projectId! : id, title, projectId: novel, assetType }
  })
  // Only an outline grows by so much at once, and any part of it opens the whole.
  return links.length > MAX_LINKS ? [{ ...links[0]!, title: '' }] : links
}
