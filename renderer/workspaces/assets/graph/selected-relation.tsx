/*
 * Shows one chosen relation as a bar of subject, label, arrow, object and description. Where the
 * drawn line stands for several relations, it adds the position among them and a button to the
 * next. It keeps no state: a step or an edit is reported to the owner, who passes the new relation
 * back in.
 */
import { ArrowRight, ChevronRight, Pencil } from 'lucide-react'
import type { RelationSummary } from '../../../../shared/story/index.ts'
import { Button, Icon } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { relationEnds, relationLabel } from '../../../story/index.ts'
import { type EdgeGroup, nextRelation } from './edge-groups.ts'

interface SelectedRelationProps {
  relation: RelationSummary
  /**
   * Has to contain the relation: the position comes from indexOf, which would give -1 and so show
   * 0. With ids r1, r2, r3 and r2 chosen, the bar gets index 2 and count 3.
   */
  group: EdgeGroup
  onSelect: (relationId: string) => void
  /**
   * Undefined leaves the edit button out.
   */
  onEdit: ((relation: RelationSummary) => void) | undefined
}

/** What the chosen line says, and which way: the line itself has no arrowhead. */
export function SelectedRelation({ relation, group, onSelect, onEdit }: SelectedRelationProps) {
  const { t } = useTranslation()
  const count = group.relationIds.length
  // The order of the names is relationEnds' to decide from the type, so source and target must not
  // be written out directly beside the arrow.
  const [subject, object] = relationEnds(
    relation.relationType,
    relation.sourceAssetName,
    relation.targetAssetName,
  )
  return (
    <div className="flex min-h-14 flex-wrap items-center gap-x-3 gap-y-1 border-t border-(--color-border) py-2 ps-6 pe-3">
      <p className="flex min-w-0 items-center gap-2">
        <span className="manuscript truncate font-semibold">{subject}</span>
        <span className="truncate text-(--color-text-secondary)">{relationLabel(relation, t)}</span>
        <Icon icon={ArrowRight} />
        <span className="manuscript truncate font-semibold">{object}</span>
      </p>
      <p className="min-w-0 flex-1 truncate text-(--color-text-secondary)" title={relation.description}>
        {relation.description}
      </p>
      {count > 1 && (
        <>
          <span className="text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
            {t('assets.graph.position', { index: group.relationIds.indexOf(relation.id) + 1, count })}
          </span>
          <Button
            variant="ghost"
            size="sm"
            isIconOnly
            icon={ChevronRight}
            label={t('assets.graph.next')}
            onClick={() => onSelect(nextRelation(group, relation.id))}
          />
        </>
      )}
      {onEdit && (
        <Button
          size="sm"
          icon={Pencil}
          label={t('assets.form.editRelation')}
          onClick={() => onEdit(relation)}
        />
      )}
    </div>
  )
}
