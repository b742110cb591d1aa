import { useState } from 'react'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { noteMention, useGuideViewIntent, useProjectNavigation, useTranslation } from '../../shell/index.ts'
import { AssetManagementWorkspace } from './asset-management-workspace.tsx'

/** The assets of one novel, as a place in it. */
export function ReferenceLibraryWorkspace({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  const { selectProjectDestination } = useProjectNavigation()
  const asked = useGuideViewIntent(project.id, 'assetId')
  const [highlighted, setHighlighted] = useState<{ assetId: string }>()
  // The wish is there for one drawing only, and may come again for the same asset.
  const [seen, setSeen] = useState<string>()
  if (asked !== seen) {
    setSeen(asked)
    if (asked !== undefined) setHighlighted({ assetId: asked })
  }
  return (
    <AssetManagementWorkspace
      project={project}
      header={<h1 className="sr-only">{t('assets.workspace')}</h1>}
      defaultViewMode="list"
      highlighted={highlighted}
      onOpenMention={(mention) => {
        noteMention(mention)
        selectProjectDestination({
          projectId: project.id,
          destination: 'writing',
          chapterId: mention.chapterId,
        })
      }}
    />
  )
}
