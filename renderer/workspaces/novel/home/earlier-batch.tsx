import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { Heading } from '../../../kit/index.ts'
import { HostedBatch, useProjectHostedBatch, useTranslation } from '../../../shell/index.ts'

/** What an earlier version has just written by itself: whoever comes home to it wants to know first. */
export function EarlierBatch({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  const { value: overview } = useProjectHostedBatch(project.id)
  if (!overview) return null
  return (
    <section
      aria-labelledby="hosted-batch"
      className="col-span-full rounded-(--radius-container) border border-(--color-border) p-4"
    >
      <Heading level={3} accessibilityLevel={2} id="hosted-batch" className="pb-2">
        {t('notifications.kind.hosted-batch')}
      </Heading>
      <HostedBatch overview={overview} />
    </section>
  )
}
