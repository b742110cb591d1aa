/*
 * Gathers the tips of a snapshot into one numbered list, each with the name of the section it
 * comes from. Where the report document offers a write function, a step also gets a button that
 * hands it over as plain text.
 */
import { ArrowUpRight } from 'lucide-react'
import { useId, useMemo } from 'react'
import type { MarkdownReport } from '../../../../../shared/research/index.ts'
import { Button, Heading, Icon } from '../../../../kit/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { useReportDocument } from '../markdown/report-document.ts'
import { ReportMarkdown } from '../markdown/report-markdown.tsx'
import { setDefinitionsAside } from '../structure/definitions.ts'
import { tipsOf } from '../structure/report-structure.ts'

/** All steps that the report gives along, in one place. */
export function ReportChecklist({ snapshot }: { snapshot: MarkdownReport }) {
  const { t } = useTranslation()
  const id = useId()
  const { write } = useReportDocument()
  const tips = useMemo(() => tipsOf(snapshot), [snapshot])
  // A single tip makes no list, so the checklist begins with two. The return stands after the
  // hooks, which must run on every render.
  if (tips.length < 2) return null
  return (
    <section className="report-checklist" aria-labelledby={id}>
      <Heading level={2} id={id} className="report-heading">
        {t('reportReader.checklist')} <span className="report-number">{tips.length}</span>
      </Heading>
      <ol>
        {tips.map(({ section, markdown }, at) => (
          <li key={`${section} ${markdown}`}>
            <span className="report-number">{String(at + 1).padStart(2, '0')}</span>
            <div>
              <ReportMarkdown content={markdown} />
              <p className="report-supporting flex items-center gap-2">
                {t(`reportReader.${section}`)}
                {write && (
                  <Button
                    variant="ghost"
                    size="sm"
                    label={t('reportReader.writeWithStep')}
                    endContent={<Icon icon={ArrowUpRight} size="sm" />}
                    onClick={() => write(plainStep(markdown))}
                  />
                )}
              </p>
            </div>
          </li>
        ))}
      </ol>
    </section>
  )
}

/**
 * Definitions go first, then footnote references, then the signs of Markdown: "**Cut** the
 * scene[^2]." becomes "Cut the scene." As a const below the component it is reached only on a
 * click, when the module has long been evaluated.
 */
const plainStep = (markdown: string): string =>
  setDefinitionsAside(markdown)
    .text.replace(/\[\^[^\]\s]+\]/g, '')
    .replace(/[*_`>#]/g, '')
    .trim()
