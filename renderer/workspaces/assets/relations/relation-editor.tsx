import { useState } from 'react'
import type { ChapterSummary, ProjectRecord } from '../../../../shared/novel/index.ts'
import type { AssetSummary, RelationSummary } from '../../../../shared/story/index.ts'
import { quillVane, useAction, useLeaving, useTranslation, useUnsavedForm } from '../../../shell/index.ts'
import { relationLabel } from '../../../story/index.ts'
import { RelationDialog } from './relation-dialog.tsx'
import type { RelationForm } from './relation-form.ts'
import { type Question, RelationQuestion } from './relation-question.tsx'

interface RelationEditorProps {
  project: ProjectRecord
  assets: readonly AssetSummary[]
  chapters: readonly ChapterSummary[]
  /** The last chapter in which anything can have changed. */
  frontier: ChapterSummary | undefined
  /** Absent for a new relation. */
  edge: RelationSummary | undefined
  opened: RelationForm
  /** What was recorded is not how things stand at the end of the book. */
  onLaterRecord: () => void
  onClose: () => void
}

/** The dialog in which one relation is made, changed, ended or taken back. */
export function RelationEditor({
  project,
  assets,
  chapters,
  frontier,
  edge,
  opened,
  onLaterRecord,
  onClose,
}: RelationEditorProps) {
  const { t } = useTranslation()
  const projectId = project.id
  const unsaved = useUnsavedForm(
    `quillVane_relation:${edge?.id ?? `${projectId} ${opened.sourceAssetId}`}`,
    opened,
    ['description'],
  )
  const { fields: form, changes } = unsaved
  const [question, setQuestion] = useState<Question>()
  const endsAt =
    (form.verb === 'record' && chapters.find(({ id }) => id === form.anchorChapterId)) || frontier

  const action = useAction(
    async (perform: () => Promise<'unseen' | void>) => (await perform()) ?? 'written',
    'assets.form.relationFailed',
  )
  /** Somebody has deleted what the author was writing about. */
  const [isGone, setGone] = useState(false)
  const writing = {
    isPending: action.isPending,
    error: action.error && isGone ? t('assets.form.relationGone') : action.error,
  }
  const end = () => {
    unsaved.end()
    onClose()
  }
  const { leave, question: leaving } = useLeaving(changes.description !== undefined, end)

  const write = async (perform: () => Promise<'unseen' | void>) => {
    setGone(false)
    const outcome = await action.run(perform)
    if (outcome === 'written') end()
    else if (!outcome) setGone(await hasBeenDeleted(form, edge))
  }
  /** A later record decides how things stand; the author would look for their change in vain. */
  const explain = async (relation: RelationSummary, isTold: (now?: RelationSummary) => boolean) => {
    if (!isTold(await readRelation(projectId, relation))) onLaterRecord()
  }

  const save = () => {
    const { sourceAssetId, targetAssetId, anchorChapterId, verb } = form
    const label = form.label.trim()
    // The name of a standard relation is shown translated; left alone, it stays what it is.
    const relationType =
      edge && label === relationLabel(edge, t) ? edge.relationType : label || form.relationType
    void write(async () => {
      const now = edge && (await readRelation(projectId, edge))
      const isReplaced =
        now?.sourceChapterId === (verb === 'revise' ? edge?.sourceChapterId : anchorChapterId)
      if (now && isReplaced && unsaved.catchUp({ description: now.description })) return 'unseen'
      if (edge && verb === 'revise') {
        const { id: relationRef, sourceChapterId } = edge
        // Another window may have corrected the rest.
        await quillVane.reviseAssetRelation({
          projectId,
          relationRef,
          sourceChapterId,
          ...(relationType !== edge.relationType && { relationType }),
          ...(changes.description !== undefined && { description: changes.description.trim() || null }),
        })
        return explain(
          edge,
          (current) => current?.sourceChapterId === sourceChapterId || current?.relationType === relationType,
        )
      }
      const description = changes.description ?? (isReplaced && now ? now.description : form.description)
      await quillVane.recordAssetRelationChange({
        projectId,
        action: 'set',
        relationRef: edge?.id,
        sourceAssetId,
        targetAssetId,
        relationType,
        description: description.trim() || null,
        sourceChapterId: anchorChapterId,
      })
      if (edge) await explain(edge, (current) => current?.relationType === relationType)
    })
  }
  const terminate = (ended: RelationSummary) =>
    write(async () => {
      await quillVane.recordAssetRelationChange({
        projectId,
        action: 'clear',
        relationRef: ended.id,
        sourceChapterId: endsAt?.id ?? null,
      })
      await explain(ended, (current) => current === undefined)
    })
  const retract = ({ id: relationRef }: RelationSummary) =>
    write(async () => {
      await quillVane.retractAssetRelation({ projectId, relationRef })
    })

  return (
    <>
      <RelationDialog
        edge={edge}
        assets={edge ? endsOf(edge, assets) : assets}
        chapters={chapters}
        language={project.language}
        unsaved={unsaved}
        isPending={writing.isPending}
        error={question ? undefined : writing.error}
        onSave={save}
        onTerminate={() => setQuestion('terminate')}
        onRetract={() => setQuestion('retract')}
        onClose={leave}
      />
      {leaving}
      {edge && question && (
        <RelationQuestion
          about={question}
          relation={edge}
          endsAt={endsAt}
          writing={writing}
          onConfirm={() => void (question === 'terminate' ? terminate(edge) : retract(edge))}
          onCancel={() => setQuestion(undefined)}
        />
      )}
    </>
  )
}

/** As it stands at the end of the book; undefined once it has ended. */
async function readRelation(
  projectId: string,
  { id, sourceAssetId }: RelationSummary,
): Promise<RelationSummary | undefined> {
  const graph = await quillVane.getAssetRelationshipGraph({
    centerAssetId: sourceAssetId,
    projectId,
    depth: 1,
  })
  return graph.edges.find((current) => current.id === id)
}

/** The relation, or somebody in it. What can't be read has not been deleted for that. */
async function hasBeenDeleted(
  { sourceAssetId, targetAssetId }: RelationForm,
  edge: RelationSummary | undefined,
): Promise<boolean> {
  const read = (id: string) => quillVane.getAsset({ id }).catch(() => undefined)
  const [source, target] = await Promise.all([read(sourceAssetId), read(targetAssetId)])
  if (source === null || target === null) return true
  return edge !== undefined && source !== undefined && !source.relations.some(({ id }) => id === edge.id)
}

/** One of them may have left the novel, and its name is still that of the relation. */
function endsOf(edge: RelationSummary, assets: readonly AssetSummary[]) {
  const ends = [
    { id: edge.sourceAssetId, name: edge.sourceAssetName },
    { id: edge.targetAssetId, name: edge.targetAssetName },
  ]
  return ends.map((end) => assets.find(({ id }) => id === end.id) ?? { ...end, type: 'custom' as const })
}
