import { create } from 'zustand'
import type { StartupNotice } from '../../../shared/device/index.ts'
import { NoticeCard } from '../banners/notice-card.tsx'
import type { MessageKey } from '../i18n/translate.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { quillVane } from '../quill-vane.ts'

interface ResetNoticeState {
  notice: StartupNotice | null
  load: () => Promise<void>
  dismiss: () => void
}

/** The old files are deleted from the first window on, and nobody says when they are gone. */
const ASK_AGAIN_MS = 5000

/** One for the greeting and the banner: read in one place, it is gone from the other. */
export const useResetNoticeStore = create<ResetNoticeState>()((set, get) => {
  let loading: Promise<void> | undefined
  let isDismissed = false
  const read = async (): Promise<void> => {
    // What can't be read, the next start tells again.
    const notice = await quillVane.getStartupNotices().catch(() => get().notice)
    if (isDismissed) return
    set({ notice })
    if (notice?.status === 'reset_completed' && notice.trashCleanup === 'pending')
      setTimeout(() => void read(), ASK_AGAIN_MS)
  }
  return {
    notice: null,
    load: () => (loading ??= read()),
    dismiss() {
      if (!get().notice) return
      isDismissed = true
      set({ notice: null })
      quillVane.ackStartupNotice().catch(() => {})
    },
  }
})

export function resetNoticeLines(notice: StartupNotice): MessageKey[] {
  if (notice.status === 'reset_failed') return ['settings.dataReset.notice.failed']
  const lines: MessageKey[] = ['settings.dataReset.notice.completed']
  if (notice.revocation === 'unconfirmed') lines.push('settings.dataReset.notice.revokeUnconfirmed')
  if (notice.trashCleanup === 'pending') lines.push('settings.dataReset.notice.trashPending')
  return lines
}

export const isResetWarning = (notice: StartupNotice) =>
  notice.status === 'reset_failed' || notice.revocation === 'unconfirmed'

/** What became of a reset, once the program has started anew. */
export function ResetStartupNotice({ className }: { className?: string }) {
  const { t } = useTranslation()
  const { notice, dismiss } = useResetNoticeStore()
  if (!notice) return null
  return (
    <NoticeCard isWarning={isResetWarning(notice)} onClose={dismiss} className={className}>
      <p className="font-medium">{t('settings.dataReset.notice.title')}</p>
      {resetNoticeLines(notice).map((key) => (
        <p key={key}>{t(key)}</p>
      ))}
    </NoticeCard>
  )
}
