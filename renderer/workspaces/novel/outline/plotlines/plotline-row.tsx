/*
 * Draws one plotline as a list item on a grid whose columns the view reuses for its heading, so
 * both stay aligned. The name is a button that unfolds the effects below; they are mounted while
 * the row is open and not before. In a narrow container the thread and the assets are hidden,
 * which leaves the name and the edit button. The row changes no plotline itself: editing is handed
 * to the parent through `onEdit`.
 */
import { Pencil } from 'lucide-react'
import { useState } from 'react'
import type { ListedPlotline, PlotlineAssetLink } from '../../../../../shared/story/index.ts'
import { Button, Icon } from '../../../../kit/index.ts'
import { cn, StatusMessage, useTranslation } from '../../../../shell/index.ts'
import { assetTypeIcons, PlotlineEffects, PlotlineThread, type StoryAxis } from '../../../../story/index.ts'
import { LONG_STALL } from './arrange-plotlines.ts'

/** Name, thread, assets, and what can be done. */
export const PLOTLINE_COLUMNS =
  'grid grid-cols-[minmax(180px,3fr)_minmax(0,5fr)_minmax(120px,2fr)_32px] items-center gap-x-6 @max-[760px]:grid-cols-[minmax(0,1fr)_32px]'

interface PlotlineRowProps {
  plotline: ListedPlotline
  /** Of the novel. */
  language: string
  /**
   * The links of this plotline alone, already picked out by the parent; an empty list leaves the
   * column blank.
   */
  links: readonly PlotlineAssetLink[]
  /**
   * Shared by the rows and the labels above them, so that the same chapter stands at the same
   * place in each.
   */
  axis: StoryAxis
  onEdit: (plotline: ListedPlotline) => void
}

/** One thread of the story; opened, it tells what the latest chapters did to it. */
export function PlotlineRow({ plotline, language, links, axis, onEdit }: PlotlineRowProps) {
  const { t } = useTranslation()
  // Belongs to the row, so several can be open at once. It also tints the thread and keeps the
  // edit button visible without hovering.
  const [isOpen, setOpen] = useState(false)
  const { id, projectId, name, marks, lifecycleStatus, stalledChapters } = plotline
  // The current state goes before the intent. `??` skips null and undefined but not '', so an
  // empty state does not fall back to the intent.
  const note = plotline.currentState ?? plotline.intentSummary
  // An active plotline with a note shows it in the language of the novel. One without a note, or
  // one no longer active, shows its status in the language of the interface. A long stall is told
  // in place of either.
  const isNoted = lifecycleStatus === 'active' && Boolean(note)
  return (
    <li className="group border-t border-(--color-border) py-2">
      <div className={PLOTLINE_COLUMNS}>
        <button
          type="button"
          aria-expanded={isOpen}
          className="min-w-0 rounded-(--radius-inner) text-start"
          onClick={() => setOpen(!isOpen)}
        >
          <span lang={language} className="manuscript block truncate font-semibold">
            {name}
          </span>
          {stalledChapters >= LONG_STALL ? (
            <StatusMessage
              tone="warning"
              announce={false}
              className="text-(length:--text-supporting-size) text-(--color-text-warning)"
            >
              {t('assets.plotlines.stalled', { count: stalledChapters })}
            </StatusMessage>
          ) : (
            <span
              lang={isNoted ? language : undefined}
              className="block truncate text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)"
            >
              {isNoted ? note : t(`assets.plotlines.status.${lifecycleStatus}`)}
            </span>
          )}
        </button>
        <PlotlineThread
          axis={axis}
          marks={marks}
          isOpen={lifecycleStatus === 'active'}
          className={cn('@max-[760px]:hidden', isOpen && 'text-(--color-accent)')}
        />
        <ul className="flex min-w-0 flex-wrap gap-1 @max-[760px]:hidden">
          {links.map(({ assetId, assetName, assetType }) => (
            <li
              key={assetId}
              className="flex max-w-full items-center gap-1 rounded-(--radius-inner) border border-(--color-border) px-1.5 text-(length:--text-supporting-size) leading-5"
            >
              <Icon icon={assetTypeIcons[assetType]} size="sm" color="secondary" className="shrink-0" />
              <span lang={language} className="manuscript truncate">
                {assetName}
              </span>
            </li>
          ))}
        </ul>
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={Pencil}
          label={t('assets.plotlines.edit', { name })}
          className={cn('group-focus-within:opacity-100 group-hover:opacity-100', !isOpen && 'opacity-0')}
          onClick={() => onEdit(plotline)}
        />
      </div>
      {isOpen && (
        <div className="pt-2 pb-2">
          <PlotlineEffects projectId={projectId} plotlineId={id} />
        </div>
      )}
    </li>
  )
}
