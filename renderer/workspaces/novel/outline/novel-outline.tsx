import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { VolumeOutline } from './volume-outline.tsx'

/** What the novel is to tell. */
export function NovelOutline({ project }: { project: ProjectRecord }) {
  return (
    <div className="@container min-h-0 grow bg-(--color-background-surface) px-8 pt-6">
      <VolumeOutline project={project} />
    </div>
  )
}
