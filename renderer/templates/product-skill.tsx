import { type TemplateChoice, type TemplateParameter } from '../../shared/templates/index.ts'
import { Delayed, ErrorState, Markdown, StatusMessage, useTranslation } from '../shell/index.ts'
import { useSkill } from '../skills/index.ts'
import type { ProductItem } from './product-groups.ts'
import { TemplateMarkdown } from './template-markdown.tsx'

interface ProductSkillProps {
  item: ProductItem
  /** In which the template is written, where the page around speaks another one. */
  language?: string
  parameters?: readonly TemplateParameter[]
  choices?: readonly TemplateChoice[]
}

/** What a skill that comes with a template tells the assistant. Whatever is no skill has no such text. */
export function ProductSkill({ item: { name, skill }, language, ...named }: ProductSkillProps) {
  if (!skill?.skillId && !skill?.bodyTemplate?.trim()) return null
  return (
    <div className="mt-2 border-s-2 border-(--color-border) ps-3 whitespace-normal">
      {skill.skillId ? (
        <InstalledSkill id={skill.skillId} name={name} />
      ) : (
        <div lang={language}>
          <TemplateMarkdown content={skill.bodyTemplate!} {...named} />
        </div>
      )}
    </div>
  )
}

function InstalledSkill({ id, name }: { id: string; name: string }) {
  const { t } = useTranslation()
  const { value: skill, error, refresh } = useSkill(id)
  if (skill) return <Markdown content={skill.bodyMarkdown} />
  if (error) return <ErrorState retry={refresh}>{t('settings.skills.loadFailed')}</ErrorState>
  if (skill === null)
    return <StatusMessage tone="warning">{t('templates.fault.skillMissing', { name })}</StatusMessage>
  return (
    <Delayed>
      <StatusMessage tone="working">{t('common.loading')}</StatusMessage>
    </Delayed>
  )
}
