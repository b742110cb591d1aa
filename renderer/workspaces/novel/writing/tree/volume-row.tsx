/*
 * Draws the row of one volume: a button that opens or closes it, and a separate menu at its end.
 * The menu is a sibling of the button, so using it does not toggle the volume. While the pointer
 * or focus is on the row, the count turns invisible and leaves its place to the menu's button.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { memo, useState } from 'react'
import { Badge, Icon, showWholeWhenCutOff } from '../../../../kit/index.ts'
import { cn, indexRow, useTranslation } from '../../../../shell/index.ts'
import { RowEnd } from './row-end.tsx'
import { volumeMenu } from './row-menus.ts'

export interface VolumeRowActions {
  onToggleVolume: (volumeId: string) => void
  onEditVolume: (volumeId: string) => void
}

interface VolumeRowProps extends VolumeRowActions {
  id: string
  title: string
  /** Of the novel. */
  language: string
  /**
   * At 0 no badge is drawn: a search for "LAMP" shows "Ebb" with 2 and "Flood" without a number.
   */
  chapterCount: number
  isOpen: boolean
  /** The Tab key leads here. */
  isTabStop: boolean
}

/**
 * The memo holds only while both callbacks keep their identity between renders.
 */
export const VolumeRow = memo(function VolumeRow({
  id,
  title,
  language,
  chapterCount,
  isOpen,
  isTabStop,
  onToggleVolume,
  onEditVolume,
}: VolumeRowProps) {
  const { t } = useTranslation()
  // Never set back to false, so the menu is built at the first visit and then stays mounted.
  const [isNear, setIsNear] = useState(false)
  return (
    <div
      className="group relative pt-2"
      onPointerEnter={() => setIsNear(true)}
      onFocus={() => setIsNear(true)}
    >
      <button
        type="button"
        aria-expanded={isOpen}
        tabIndex={isTabStop ? 0 : -1}
        className={cn(indexRow, 'pe-3')}
        onClick={() => onToggleVolume(id)}
      >
        <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" color="secondary" />
        <span
          lang={language}
          onPointerEnter={showWholeWhenCutOff}
          className="manuscript grow truncate font-semibold"
        >
          {title}
        </span>
        {chapterCount > 0 && (
          <span className="flex group-focus-within:invisible group-hover:invisible group-has-[[aria-haspopup][aria-expanded=true]]:invisible">
            <Badge variant="neutral" label={chapterCount} />
          </span>
        )}
      </button>
      {isNear && <RowEnd title={title} items={volumeMenu(id, { onEditVolume }, t)} />}
    </div>
  )
})
