/*
 * Holds which relation is being edited and hands the caller functions to open the editor, the
 * dialog to render and a notice. Opening stores a starting form, and the editor is mounted as long
 * as one is stored and a project is present. The notice is kept here and not in the editor,
 * because it is set just before the editor closes and has to outlast it.
 */
import { type ReactNode, useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import type { AssetSummary, RelationSummary } from '../../../../shared/story/index.ts'
import { requireSignedInAccount, useTranslation } from '../../../shell/index.ts'
import { relationLabel } from '../../../story/index.ts'
import { useChapters } from '../form/chapter-options.ts'
import { RelationEditor } from './relation-editor.tsx'
import type { RelationForm } from './relation-form.ts'

interface RelationEditing {
  openRelationCreate: (sourceAssetId: string) => void
  openRelationEdit: (edge: RelationSummary) => void
  /**
   * The caller must render this somewhere, or opening has no visible effect.
   */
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
  // Undefined means closed. A form without an edge is a new relation, one with an edge changes
  // that relation.
  const [opened, setOpened] = useState<{ form: RelationForm; edge?: RelationSummary }>()
  const [notice, setNotice] = useState<string>()
  // Chapters without a word are plans: nothing has changed in them yet.
  const frontier = chapters.findLast(({ wordCount }) => wordCount > 0)

  const open = (form: RelationForm, edge?: RelationSummary) => {
    // Stops before any state is touched, so a refused opening leaves an earlier notice in place.
    if (!requireSignedInAccount()) return
    setNotice(undefined)
    setOpened({ form, edge })
  }
  return {
    notice,
    // The target is left for the author to choose, and a null anchor means the relation has held
    // since before the story.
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
    // Starts as a correction of the record. The anchor is already filled in for the case that the
    // author switches to recording a change: with word counts of 1200, 800 and 0 it is the second
    // chapter, and null if no chapter has any words.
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
    dialog: project && opened && (
      <RelationEditor
        project={project}
        assets={assets}
        chapters={chapters}
        frontier={frontier}
        edge={opened.edge}
        opened={opened.form}
        onLaterRecord={() => setNotice(t('assets.form.laterRecord'))}
        onClose={() => setOpened(undefined)}
      />
    ),
  }
}
