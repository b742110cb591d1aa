/*
 * Shows one report in either of two frames: a page with a way back, or a panel beside a
 * conversation with a button to close it. Both read it through `useReport` and pass it to
 * `ResearchReportView`; as long as there is none, `NoReport` takes its place. Deleting the report
 * leaves the frame by its own exit, `onBack` or `onClose`.
 */
import { X } from 'lucide-react'
import { useId } from 'react'
import type { ArtifactViewerProps } from '../../../assistant/index.ts'
import { Button, Heading } from '../../../kit/index.ts'
import { Delayed, ErrorState, GreyLines, quillVane, useRead, useTranslation } from '../../../shell/index.ts'
import { ResearchReportBackButton, ResearchReportView } from './research-report-view.tsx'

/**
 * The id is part of the key, so two reports are read apart, while page and panel use the same key
 * for the same report.
 */
const useReport = (id: string) =>
  useRead(`report:${id}`, () => quillVane.getDeconstructionReport({ id }), {
    shows: ['reports', 'templates'],
  })

/** A report on a page of its own. */
export function DeconstructionReportPage({ id, onBack }: { id: string; onBack: () => void }) {
  const read = useReport(id)
  // Only `value` is asked for, so a report in hand is shown even where an error is set as well.
  if (read.value) return <ResearchReportView report={read.value} onBack={onBack} onDeleted={onBack} />
  return (
    <div className="mx-auto flex w-full max-w-[1220px] items-center gap-2 px-8 py-3.5">
      <ResearchReportBackButton onBack={onBack} />
      <NoReport read={read} />
    </div>
  )
}

/** A report beside a conversation. */
export function DeconstructionReportArtifact({ artifact, onClose }: ArtifactViewerProps) {
  const { t } = useTranslation()
  const titleId = useId()
  const read = useReport(artifact.id)
  return (
    <div className="flex min-h-0 grow flex-col">
      <header className="flex items-center gap-2 ps-6 pe-3 pt-4">
        <Heading level={2} id={titleId} className="grow">
          {t('reportReader.label')}
        </Heading>
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={X}
          label={t('ai.assistant.artifact.close')}
          onClick={onClose}
        />
      </header>
      <div
        role="region"
        aria-labelledby={titleId}
        tabIndex={0}
        className="min-h-0 grow overflow-y-auto -outline-offset-2"
      >
        {read.value ? (
          <ResearchReportView report={read.value} onDeleted={onClose} />
        ) : (
          <div className="p-6">
            <NoReport read={read} />
          </div>
        )}
      </div>
    </div>
  )
}

function NoReport({
  read: { value, error, refresh },
}: {
  read: Pick<ReturnType<typeof useReport>, 'value' | 'error' | 'refresh'>
}) {
  const { t } = useTranslation()
  // Null is an answer: the read has ended and there is no such report, so no retry is offered. It
  // is checked before the error, which can be retried. What remains is a value still undefined
  // without an error, and that shows as loading.
  if (value === null) return <p role="status">{t('deconstruction.reportUnavailable')}</p>
  if (error !== undefined)
    return <ErrorState retry={refresh}>{t('deconstruction.reportUnavailable')}</ErrorState>
  return (
    <Delayed>
      <GreyLines className="grow" />
    </Delayed>
  )
}
