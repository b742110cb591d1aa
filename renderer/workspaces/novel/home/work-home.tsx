import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { EarlierBatch } from './earlier-batch.tsx'
import { LatestChapters } from './latest-chapters.tsx'
import { LinkedReports } from './linked-reports.tsx'
import { NovelHero } from './novel-hero.tsx'
import { WritingTasks } from './writing-tasks.tsx'
import { WrittenDays } from './written-days.tsx'

/** What an author comes home to: the book, what was written lately, and what is left to do. */
export function WorkHome({ project }: { project: ProjectRecord }) {
  return (
    <div className="@container min-h-0 grow overflow-y-auto bg-(--color-background-surface)">
      <div className="mx-auto grid max-w-308 grid-cols-[minmax(0,1fr)_300px] gap-x-16 gap-y-12 px-8 pt-10 pb-16 @max-[860px]:grid-cols-1">
        <EarlierBatch project={project} />
        <NovelHero project={project} />
        <WrittenDays projectId={project.id} />
        {/* Without any, the chapters take their place. */}
        <WritingTasks project={project} />
        <LatestChapters project={project} />
        <LinkedReports project={project} />
      </div>
    </div>
  )
}
