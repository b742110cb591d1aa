import { type ReactNode, useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import type { AssetSummary, RelationSummary } from '../../../../shared/story/index.ts'
import {
  hidesNews,
  quillVane,
  relationLabel,
  requireSignedInAccount,
  useAction,
  useTranslation,
} from '../../../shell/index.ts'
import { useChapters } from '../form/chapter-options.ts'
import { RelationDialog } from './relation-dialog.tsx'
import type { RelationForm } from './relation-form.ts'
import { type Question, RelationQuestion } from './relation-question.tsx'

interface RelationEditing {
  openRelationCreate: (sourceAssetId: string) => void
  openRelationEdit: (edge: RelationSummary) => void
  dialog: ReactNode
  /** Said while what was just recorded is not how things stand at the end of the book. */
  notice: string | undefined
}

/** The dialogs in which relations of a novel are made, changed, ended and taken back. */
export function useRelationEditing(
  project: ProjectRecord | undefined,
  assets: readonly AssetSummary[],
): RelationEditing {
  const { t } = useTranslation()
  const chapters = useChapters(project?.id)
  const [edge, setEdge] = useState<RelationSummary>()
  const [form, setForm] = useState<RelationForm>()
  const [question, setQuestion] = useState<Question>()
  const [notice, setNotice] = useState<string>()
  // Chapters without a word are plans: nothing has changed in them yet.
  const frontier = chapters.findLast(({ wordCount }) => wordCount > 0)
  const endsAt =
    (form?.verb === 'record' && chapters.find(({ id }) => id === form.anchorChapterId)) || frontier

  /** What was saved elsewhere of the description that the author has rewritten. */
  const [unseen, setUnseen] = useState<string>()
  const action = useAction(
    async (perform: (projectId: string) => Promise<'unseen' | void>) =>
      (await perform(project!.id)) ?? 'written',
    'assets.form.relationFailed',
  )
  /** Somebody has deleted what the author was writing about. */
  const [isGone, setGone] = useState(false)
  const writing = {
    isPending: action.isPending,
    error: action.error && isGone ? t('assets.form.relationGone') : action.error,
  }

  const close = () => {
    setForm(undefined)
    setQuestion(undefined)
    action.clearError()
  }
  const write = async (perform: (projectId: string) => Promise<'unseen' | void>) => {
    setGone(false)
    setUnseen(undefined)
    const outcome = await action.run(perform)
    if (outcome === 'written') close()
    else if (!outcome) setGone(form !== undefined && (await hasBeenDeleted(form, edge)))
  }
  const open = (wanted: RelationForm, edited?: RelationSummary) => {
    if (!requireSignedInAccount()) return
    setNotice(undefined)
    setUnseen(undefined)
    setEdge(edited)
    setForm(wanted)
  }
  /** A later record decides how things stand; the author would look for their change in vain. */
  const explain = async (
    projectId: string,
    relation: RelationSummary,
    isTold: (now?: RelationSummary) => boolean,
  ) => {
    if (!isTold(await readRelation(projectId, relation))) setNotice(t('assets.form.laterRecord'))
  }

  const save = () => {
    if (!form) return
    const { sourceAssetId, targetAssetId, anchorChapterId, verb } = form
    const label = form.label.trim()
    // The name of a standard relation is shown translated; left alone, it stays what it is.
    const relationType =
      edge && label === relationLabel(edge, t) ? edge.relationType : label || form.relationType
    const description = form.description.trim() || null
    void write(async (projectId) => {
      const stored = edge && findUnseen(edge, form, await readRelation(projectId, edge))
      if (edge && stored) {
        setEdge({ ...edge, description: stored })
        setUnseen(stored)
        return 'unseen'
      }
      if (edge && verb === 'revise') {
        const { id: relationRef, sourceChapterId } = edge
        // Another window may have corrected the rest.
        await quillVane.reviseAssetRelation({
          projectId,
          relationRef,
          sourceChapterId,
          ...(relationType !== edge.relationType && { relationType }),
          ...(description !== (edge.description || null) && { description }),
        })
        return explain(
          projectId,
          edge,
          (now) => now?.sourceChapterId === sourceChapterId || now?.relationType === relationType,
        )
      }
      await quillVane.recordAssetRelationChange({
        projectId,
        action: 'set',
        relationRef: edge?.id,
        sourceAssetId,
        targetAssetId,
        relationType,
        description,
        sourceChapterId: anchorChapterId,
      })
      if (edge) await explain(projectId, edge, (now) => now?.relationType === relationType)
    })
  }
  const terminate = (ended: RelationSummary) =>
    write(async (projectId) => {
      await quillVane.recordAssetRelationChange({
        projectId,
        action: 'clear',
        relationRef: ended.id,
        sourceChapterId: endsAt?.id ?? null,
      })
      await explain(projectId, ended, (now) => now === undefined)
    })
  const retract = ({ id: relationRef }: RelationSummary) =>
    write(async (projectId) => {
      await quillVane.retractAssetRelation({ projectId, relationRef })
    })

  return {
    notice,
    openRelationCreate: (sourceAssetId) =>
      open({
        sourceAssetId,
        targetAssetId: '',
        relationType: 'custom',
        label: '',
        description: '',
        anchorChapterId: null,
        verb: 'record',
      }),
    openRelationEdit: (edited) =>
      open(
        {
          sourceAssetId: edited.sourceAssetId,
          targetAssetId: edited.targetAssetId,
          relationType: edited.relationType,
          label: relationLabel(edited, t),
          description: edited.description,
          anchorChapterId: frontier?.id ?? null,
          verb: 'revise',
        },
        edited,
      ),
    dialog: project && form && (
      <>
        <RelationDialog
          edge={edge}
          assets={edge ? endsOf(edge, assets) : assets}
          chapters={chapters}
          language={project.language}
          form={form}
          unseen={unseen}
          onChange={setForm}
          isPending={writing.isPending}
          error={question ? undefined : writing.error}
          onSave={save}
          onTerminate={() => setQuestion('terminate')}
          onRetract={() => setQuestion('retract')}
          onClose={close}
        />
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
    ),
  }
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

/** The description that a save would replace, if the author has not seen it. */
function findUnseen(edge: RelationSummary, form: RelationForm, now?: RelationSummary): string | undefined {
  const isCorrected = form.verb === 'revise'
  const mine = form.description.trim()
  if (now?.sourceChapterId !== (isCorrected ? edge.sourceChapterId : form.anchorChapterId)) return undefined
  if (!hidesNews(edge.description, mine, now.description)) return undefined
  // A correction leaves alone what the author has not touched.
  return isCorrected && mine === edge.description ? undefined : now.description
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
