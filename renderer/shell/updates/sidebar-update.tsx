/*
 * Shows the state of updates as one sidebar row with a popover, and starts the store's following
 * of the main process when it mounts. The row appears when there is version info, the version
 * isn't skipped and its status has a look. A click opens the card, or installs at once if the
 * download is complete; the popover then comes back if there is a result to explain.
 */
import { CircleArrowUp, RotateCw, TriangleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { UpdateState } from '../../../shared/updates/index.ts'
import { Icon, Popover } from '../../kit/index.ts'
import { cn } from '../cn.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { lateView } from '../late-view.tsx'
import { indexRow } from '../shared-ui/index-row.ts'
import { useUpdateStore } from './update-store.ts'

/**
 * The card imports `percentOf` from here; loading it late keeps the two modules from importing
 * each other at start.
 */
const UpdateCard = lateView(async () => (await import('./update-card.tsx')).UpdateCard)

/**
 * A status that is missing here gives no row. While checking, a version already known keeps the
 * look of an available one.
 */
const LOOKS: Partial<
  Record<
    UpdateState['status'],
    { labelKey: `updates.sidebar${'Available' | 'Downloading' | 'Ready' | 'Error'}`; icon: typeof RotateCw }
  >
> = {
  checking: { labelKey: 'updates.sidebarAvailable', icon: CircleArrowUp },
  available: { labelKey: 'updates.sidebarAvailable', icon: CircleArrowUp },
  downloading: { labelKey: 'updates.sidebarDownloading', icon: CircleArrowUp },
  downloaded: { labelKey: 'updates.sidebarReady', icon: RotateCw },
  error: { labelKey: 'updates.sidebarError', icon: TriangleAlert },
}

/**
 * Held between 0 and 100 for label and bar alike: 45.6 gives 46, 100.7 gives 100, and no progress
 * gives 0.
 */
export const percentOf = ({ progress }: UpdateState): number =>
  Math.min(100, Math.max(0, Math.round(progress?.percent ?? 0)))

/** A row of the sidebar while there is a version that the author may want. One that is ready installs with a click. */
export function SidebarUpdate() {
  const { t } = useTranslation()
  const { state, installing, follow, install } = useUpdateStore()
  const [isOpen, setOpen] = useState(false)
  // Mounting again is harmless, as the store ignores the call once it is following.
  useEffect(follow, [follow])
  const look = state?.info && !state.skipped ? LOOKS[state.status] : undefined
  if (!state || !look) return null

  // The result is read from the store after the wait, because the values of this render are from
  // before the install. With a null result the popover stays shut.
  const installNow = async () => {
    setOpen(false)
    await install()
    const { installResult } = useUpdateStore.getState()
    // Why nothing has happened must be seen.
    setOpen(installResult !== null && installResult.status !== 'installing')
  }
  return (
    <Popover
      label={t('updates.sectionTitle')}
      content={<UpdateCard state={state} onInstall={installNow} onClose={() => setOpen(false)} />}
      isOpen={isOpen}
      onOpenChange={(wanted) => {
        if (wanted && state.status === 'downloaded') void installNow()
        else setOpen(wanted)
      }}
      placement="above"
      alignment="start"
      width={320}
    >
      <button type="button" disabled={installing} className={cn(indexRow, 'shrink-0')}>
        <Icon
          icon={look.icon}
          className={state.status === 'error' ? 'text-(--color-text-warning)' : 'text-(--color-icon-accent)'}
        />
        <span className="truncate">{t(look.labelKey, { percent: percentOf(state) })}</span>
      </button>
    </Popover>
  )
}
