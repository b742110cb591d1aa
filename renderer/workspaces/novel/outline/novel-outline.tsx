/*
 * Switches between three views of the novel's plan and draws the bar above them. The choice comes
 * from the author's click or from a wish that the guide has left for this novel; whichever came
 * last decides. Only the chosen view is mounted, and the bar changes with it: the plotlines get a
 * legend and a button for a new one, the other two a note on quality.
 */
import { Plus } from 'lucide-react'
import { type ComponentType, useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { AiQualityNote } from '../../../guide/index.ts'
import { Button, SegmentedControl, SegmentedControlItem, VisuallyHidden } from '../../../kit/index.ts'
import { cn, type MessageKey, useGuideViewIntent, useTranslation } from '../../../shell/index.ts'
import { PlotlineLegend } from '../../../story/index.ts'
import { ForeshadowView } from './plotlines/foreshadow-view.tsx'
import { PlotlineDialog } from './plotlines/plotline-dialog.tsx'
import { PlotlineView } from './plotlines/plotline-view.tsx'
import { VolumeOutline } from './volume-outline.tsx'

interface OutlineView {
  /** By this an answer of the assistant leads here. */
  id: 'volume_outline' | 'timeline' | 'foreshadow'
  /**
   * Names the view twice: in the switch, and as the hidden heading of those views that have no
   * titles of their own.
   */
  labelKey: MessageKey
  view: ComponentType<{ project: ProjectRecord }>
}

/**
 * The order is that of the switch, and the first is shown when nothing else is chosen. The type
 * demands at least one entry, so that VIEWS[0] is always there.
 */
const VIEWS: readonly [OutlineView, ...OutlineView[]] = [
  { id: 'volume_outline', labelKey: 'novel.outline.volumes', view: VolumeOutline },
  { id: 'timeline', labelKey: 'novel.outline.plotlines', view: PlotlineView },
  { id: 'foreshadow', labelKey: 'novel.outline.foreshadowing', view: ForeshadowView },
]

/** What the novel is to tell: by volumes, by the threads of its story, and by what readers wait for. */
export function NovelOutline({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  const asked = useGuideViewIntent(project.id, 'outlineView')
  const [chosen, setChosen] = useState<string>()
  // The wish is there for one drawing only, and may come again for the same view.
  const [seen, setSeen] = useState<string>()
  // Set while drawing, so React draws again at once, before the old view can appear. The
  // comparison ends the loop. If asked goes from undefined to 'timeline', seen and chosen both
  // become 'timeline'; when it goes back to undefined, only seen follows and the view stays. The
  // next 'timeline' therefore counts as new, even if the author has switched in between.
  if (asked !== seen) {
    setSeen(asked)
    if (asked !== undefined) setChosen(asked)
  }
  // Kept here and not in the plotline view, since the button stands in the bar.
  const [isCreating, setCreating] = useState(false)
  // Any string may have been chosen. One that fits no view, like no choice at all, leads to the
  // volumes.
  const { id, labelKey, view: View } = VIEWS.find((view) => view.id === chosen) ?? VIEWS[0]
  return (
    <div className="@container flex min-h-0 grow flex-col bg-(--color-background-surface) ps-[max(2rem,calc(50%-36.5rem))] pt-4">
      <div className="flex h-14 max-w-300 shrink-0 items-start justify-between gap-4 pe-8">
        <SegmentedControl label={t('novel.destination.outline')} value={id} onChange={setChosen}>
          {VIEWS.map((view) => (
            <SegmentedControlItem key={view.id} value={view.id} label={t(view.labelKey)} />
          ))}
        </SegmentedControl>
        {id !== 'timeline' && (
          <AiQualityNote
            topicId={id === 'foreshadow' ? 'foreshadow' : 'outline'}
            className="me-auto pt-1.5 @max-[1000px]:hidden"
          />
        )}
        {id === 'timeline' && (
          <div className="flex items-center gap-6">
            <PlotlineLegend className="@max-[760px]:hidden" />
            <Button icon={Plus} label={t('assets.plotlines.create')} onClick={() => setCreating(true)} />
          </div>
        )}
      </div>
      <div className={cn('min-h-0 grow', id !== 'volume_outline' && 'overflow-y-auto pe-8 pb-16')}>
        {/* The volumes have their own titles. */}
        {id !== 'volume_outline' && <VisuallyHidden as="h1">{t(labelKey)}</VisuallyHidden>}
        <div className={id === 'volume_outline' ? 'h-full' : 'max-w-292'}>
          <View project={project} />
        </div>
      </div>
      {isCreating && <PlotlineDialog projectId={project.id} onClose={() => setCreating(false)} />}
    </div>
  )
}
