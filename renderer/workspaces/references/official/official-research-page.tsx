import { ChevronRight } from 'lucide-react'
import { Icon } from '../../../kit/index.ts'
import { Delayed, ErrorState, GreyLines, quillVane, useRead, useTranslation } from '../../../shell/index.ts'
import { ResearchReportBackButton, ResearchReportView } from '../report/research-report-view.tsx'
import { CopyOfficialTemplate, OfficialTemplateContents } from './official-template.tsx'

interface OfficialResearchPageProps {
  bookId: string
  pairId: string
  onBack: () => void
  /** Of the author's own copy. */
  onTemplate: (id: string) => void
}

/** An official report, and below it the template that was made from it. */
export function OfficialResearchPage({ bookId, pairId, onBack, onTemplate }: OfficialResearchPageProps) {
  const { t } = useTranslation()
  const { value, error, refresh } = useRead(`official-report:${pairId}`, () =>
    quillVane.getOfficialResearchReport({ bookId, pairId }),
  )
  if (!value)
    return (
      <div className="mx-auto flex w-full max-w-[1220px] items-center gap-2 px-8 py-3.5">
        <ResearchReportBackButton onBack={onBack} />
        {error === undefined ? (
          <Delayed>
            <GreyLines className="grow" />
          </Delayed>
        ) : (
          <ErrorState retry={refresh}>{t('official.reports.openFailed')}</ErrorState>
        )}
      </div>
    )
  const { report, template } = value
  return (
    <>
      <ResearchReportView report={report} onBack={onBack} />
      <details className="group mx-auto mb-10 w-full max-w-[1220px] px-8">
        <summary className="flex cursor-pointer list-none items-center gap-2 border-y border-(--color-border) py-4 -outline-offset-2">
          <span className="min-w-0 grow truncate">
            <span className="text-(--color-text-secondary)">{t('official.templates.ofReport')}</span>{' '}
            <span lang={template.language} className="manuscript font-semibold">
              {template.title}
            </span>
          </span>
          <Icon icon={ChevronRight} className="transition-transform group-open:rotate-90" />
        </summary>
        <div className="max-w-[720px] py-6">
          <CopyOfficialTemplate id={template.id} onCopied={onTemplate} />
          <OfficialTemplateContents template={template} />
        </div>
      </details>
    </>
  )
}
