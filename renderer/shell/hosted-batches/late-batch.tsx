import { useRead } from '../data/use-read.ts'
import { loadAssistantTexts } from '../i18n/translate.ts'
import { lateView } from '../late-view.tsx'
import { quillVane } from '../quill-vane.ts'

/** Few authors have ever had a batch written, so its report comes when there is one to show. */
export const HostedBatch = lateView(async () => {
  const [{ HostedBatchReport }] = await Promise.all([
    import('./hosted-batch-report.tsx'),
    loadAssistantTexts(),
  ])
  return HostedBatchReport
})

/** Reviews go on after a batch has ended. */
const SHOWS = ['findings', 'outline'] as const

export const useHostedBatch = (batchId: string | undefined) =>
  useRead(`hosted batch:${batchId}`, () => quillVane.getHostedBatchOverview({ batchId: batchId! }), {
    shows: SHOWS,
    isEnabled: batchId !== undefined,
  })

export const useProjectHostedBatch = (projectId: string) =>
  useRead(`hosted batch of:${projectId}`, () => quillVane.getProjectHostedBatch({ projectId }), {
    shows: SHOWS,
    projectId,
  })
