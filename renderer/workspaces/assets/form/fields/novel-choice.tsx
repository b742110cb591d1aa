import type { ProjectRecord } from '../../../../../shared/novel/index.ts'
import { CheckboxInput } from '../../../../kit/index.ts'
import { Selector, useTranslation } from '../../../../shell/index.ts'
import type { Novels } from '../../library/use-novels.ts'

interface NovelChoiceProps {
  /** The open novel; where none is open, the author chooses among all. */
  project: ProjectRecord | undefined
  novels: Novels | undefined
  value: string | null
  /** To which novel it belonged before: that one may be in the trash. */
  home?: string | null
  isDisabled: boolean
  onChange: (projectId: string | null) => void
}

/** Whether something belongs to a novel, and to which. */
export function NovelChoice({ project, novels, value, home, isDisabled, onChange }: NovelChoiceProps) {
  const { t } = useTranslation()
  if (project) {
    return (
      <CheckboxInput
        label={
          <>
            {t('assets.workbench.linkToProject')}{' '}
            <span lang={project.language} className="manuscript">
              {project.title}
            </span>
          </>
        }
        value={value === project.id}
        isDisabled={isDisabled}
        onChange={(isLinked) => onChange(isLinked ? project.id : null)}
      />
    )
  }
  const novelInTrash =
    home && novels?.closedReasonOf(home) ? [{ value: home, label: novels.labelOf(home) ?? home }] : []
  return (
    <Selector
      label={t('assets.workbench.linkProjectLabel')}
      width="100%"
      value={value ?? ''}
      isDisabled={isDisabled}
      options={[
        { value: '', label: t('assets.workbench.notBound') },
        ...(novels?.open ?? []).map(({ id, title }) => ({ value: id, label: title })),
        ...novelInTrash,
      ]}
      onChange={(projectId) => onChange(projectId || null)}
    />
  )
}
