/*
 * Lays a template out for reading: first the products of its structure, then its sections as
 * blocks that unfold. Each half appears only if there is something to put in it, so a template
 * without a structure shows its sections alone. Section titles are drawn as template text on one
 * line and their contents as Markdown.
 */
import { ChevronRight } from 'lucide-react'
import type { TemplateContent } from '../../shared/templates/index.ts'
import { Icon } from '../kit/index.ts'
import { useTranslation } from '../shell/index.ts'
import { TemplateMarkdown } from './template-markdown.tsx'
import { TemplateProducts } from './template-products.tsx'
import { TemplateText } from './template-text.tsx'

/** A template to be read: what a novel gets from it, and why it is written so. */
export function TemplateReading({ structure, sections }: Pick<TemplateContent, 'structure' | 'sections'>) {
  const { t } = useTranslation()
  // Without a structure both are undefined. The text components then fall back to empty lists, and
  // a variable is shown by its key without the outer underscores.
  const named = { parameters: structure?.templateParameters, choices: structure?.choices }
  return (
    <div className="flex flex-col gap-4">
      {structure && <TemplateProducts structure={structure} />}
      {sections.length > 0 && (
        <section aria-label={t('templates.field.sections')}>
          <p className="font-medium">{t('templates.field.sections')}</p>
          {sections.map(({ id, title, content }) => (
            <details key={id} className="group border-b border-(--color-border)">
              <summary className="flex cursor-pointer list-none items-center gap-2 py-2">
                <span className="manuscript min-w-0 flex-1 truncate">
                  <TemplateText text={title} {...named} />
                </span>
                <Icon icon={ChevronRight} size="sm" className="transition-transform group-open:rotate-90" />
              </summary>
              <div className="pb-3 leading-6 select-text">
                <TemplateMarkdown content={content} {...named} />
              </div>
            </details>
          ))}
        </section>
      )}
    </div>
  )
}
