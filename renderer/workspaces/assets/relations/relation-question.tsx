/*
 * Asks for confirmation before a relation is ended or taken back. It writes nothing itself: the
 * choice goes to the callbacks, and the progress and error of the write come back through props.
 * The two questions differ in their texts alone and share one dialog.
 */
import type { ChapterSummary } from '../../../../shared/novel/index.ts'
import type { RelationSummary } from '../../../../shared/story/index.ts'
import { chapterName, ConfirmDialog, useTranslation } from '../../../shell/index.ts'
import { relationLabel } from '../../../story/index.ts'

/** A relation ends in the story, or was never one. */
export type Question = 'terminate' | 'retract'

interface RelationQuestionProps {
  about: Question
  relation: RelationSummary
  /** The chapter from which on it has ended; without one, from the beginning. */
  endsAt: ChapterSummary | undefined
  /**
   * Belongs to the editor's write. After a failure the question stays open and shows the error
   * here.
   */
  writing: { isPending: boolean; error: string | undefined }
  onConfirm: () => void
  onCancel: () => void
}

export function RelationQuestion({
  about,
  relation,
  endsAt,
  writing,
  onConfirm,
  onCancel,
}: RelationQuestionProps) {
  const { t } = useTranslation()
  const name = relationLabel(relation, t)
  // Ending names the chapter from which it counts, or says that it counts from the beginning if
  // there is none. Taking back has no such point in time, so endsAt is ignored there.
  const texts =
    about === 'terminate'
      ? {
          title: t('assets.form.terminateRelationConfirm', { name }),
          description: endsAt
            ? t('assets.form.endsFrom', { chapter: chapterName(endsAt, t) })
            : t('assets.form.endsFromStart'),
          confirmLabel: t('assets.form.terminateRelation'),
        }
      : {
          title: t('assets.form.retractRelationConfirm', { name }),
          description: t('assets.form.retractRelationNote'),
          confirmLabel: t('assets.form.retractRelation'),
        }
  // Permanently open while mounted; the parent shows or hides the question by rendering it or not.
  return (
    <ConfirmDialog
      open
      {...texts}
      cancelLabel={t('common.cancel')}
      pending={writing.isPending}
      error={writing.error}
      onConfirm={onConfirm}
      onCancel={onCancel}
    />
  )
}
