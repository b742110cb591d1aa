/*
 * Shows the account's identity, storage use and failed uploads, and offers settings, the guide and
 * signing in or out. The callbacks come from the parent, which also decides whether the popover is
 * mounted. Only the failed uploads are fetched here, through a shared read that a retry refreshes.
 */
import { CircleQuestionMark, LogIn, LogOut, Settings } from 'lucide-react'
import type { AccountSummary } from '../../../../shared/account/requests.ts'
import { Button, Divider, Heading, Icon, List, ListItem } from '../../../kit/index.ts'
import { useAction } from '../../data/use-action.ts'
import { useRead } from '../../data/use-read.ts'
import type { MessageKey } from '../../i18n/translate.ts'
import { useTranslation } from '../../i18n/use-translation.ts'
import { quillVane } from '../../quill-vane.ts'
import { StatusMessage } from '../../shared-ui/states/status-message.tsx'
import { Avatar } from './avatar.tsx'
import { CompactUsageRow } from './compact-usage-row.tsx'
import { USER_GUIDE_ADDRESS } from './user-guide.ts'

export interface AccountPopoverProps {
  displayName: string
  email?: string
  avatarUrl?: string
  /**
   * Without it, or with a limit of 0, the storage row is left out, so the row never has to work
   * with a limit of zero.
   */
  accountSummary?: AccountSummary
  onClose: () => void
  onOpenSettings: () => void
  /** One of the two: the author is signed in or not. */
  onLogout?: () => void
  onLogin?: () => void
  /** Why the last attempt to sign out failed. */
  errorKey?: MessageKey | null
}

/** Who is signed in, what the account uses, and the only way to sign out. Mounted while it is open. */
export function AccountPopover({
  displayName,
  email,
  avatarUrl,
  accountSummary,
  onClose,
  onOpenSettings,
  onLogout,
  onLogin,
  errorKey,
}: AccountPopoverProps) {
  const { t } = useTranslation()
  // Closes first and acts afterwards, so the popover has already been told to go when the settings
  // or the guide open.
  const closeAnd = (act: () => void) => () => {
    onClose()
    act()
  }
  // Signing out is passed on without closing, because `errorKey` is shown right above that entry
  // and would vanish with the popover; signing in closes it. An empty email counts as none and
  // gives way to a text that depends on `onLogout`. The uploads are asked for only when `onLogout`
  // is given.
  return (
    <div className="flex max-h-[78dvh] flex-col gap-3 overflow-y-auto p-3">
      <div className="flex items-center gap-3">
        <Avatar url={avatarUrl} name={displayName} />
        <div className="min-w-0 grow">
          <Heading level={4} maxLines={1}>
            {displayName}
          </Heading>
          <p className="truncate text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
            {email || t(onLogout ? 'nav.localSandbox' : 'nav.signedOut')}
          </p>
        </div>
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon="close"
          label={t('common.close')}
          onClick={onClose}
        />
      </div>
      {accountSummary && accountSummary.storageLimitBytes > 0 && (
        <CompactUsageRow
          usedBytes={accountSummary.storageUsedBytes}
          limitBytes={accountSummary.storageLimitBytes}
        />
      )}
      {onLogout && <FailedUploads />}
      <List density="compact" className="-mx-2">
        <Entry hasPage icon={Settings} label={t('nav.settings')} onClick={closeAnd(onOpenSettings)} />
        {USER_GUIDE_ADDRESS && (
          <Entry
            hasPage
            icon={CircleQuestionMark}
            label={t('nav.userGuide')}
            onClick={closeAnd(() => window.open(USER_GUIDE_ADDRESS, '_blank', 'noopener,noreferrer'))}
          />
        )}
      </List>
      <Divider />
      {errorKey && <StatusMessage tone="error">{t(errorKey)}</StatusMessage>}
      <List density="compact" className="-mx-2">
        {onLogout && <Entry icon={LogOut} label={t('auth.logout')} onClick={onLogout} />}
        {onLogin && <Entry icon={LogIn} label={t('auth.login')} onClick={closeAnd(onLogin)} />}
      </List>
    </div>
  )
}

interface EntryProps {
  icon: typeof Settings
  label: string
  /** It opens one, and does nothing yet. */
  hasPage?: boolean
  onClick: () => void
}

/**
 * One row of either list; the chevron appears only with `hasPage`.
 */
function Entry({ icon, label, hasPage = false, onClick }: EntryProps) {
  return (
    <ListItem
      startContent={<Icon icon={icon} color="secondary" />}
      label={label}
      endContent={hasPage && <Icon icon="chevronRight" color="secondary" />}
      onClick={onClick}
    />
  )
}

/** Pictures that did not reach the cloud. Asked anew each time the popover opens. */
function FailedUploads() {
  const { t } = useTranslation()
  // Until the first answer, or if that fails, the count is 0 and nothing is drawn. No `shows` is
  // named, so news of writes do not renew it: only mounting and `refresh` do.
  const { value: count = 0, refresh } = useRead('failedMediaUploads', countFailedUploads)
  // The order matters: a recount before the retry has finished could still report the old number.
  // If the retry rejects, the recount is skipped and the line stays with its count. With 2 failed
  // and a retry that clears them, the recount gives 0 and the line disappears.
  const retry = useAction(async () => {
    await quillVane.retryMediaUploads()
    await refresh()
  }, 'account.uploadFailed')
  // Must stay below the hooks, which React needs in the same order at every rendering, whatever
  // the count.
  if (count === 0) return null
  return (
    <p className="flex items-center justify-between gap-3 text-(length:--text-supporting-size) leading-5">
      <span className="truncate text-(--color-text-error)">{t('account.uploadFailed', { count })}</span>
      <Button
        variant="link"
        size="sm"
        label={t('account.retry')}
        isLoading={retry.isPending}
        onClick={() => void retry.run()}
      />
    </p>
  )
}

/**
 * Uploads that are merely pending are not counted. A rejection passes to the read, which keeps the
 * last count beside the error.
 */
async function countFailedUploads(): Promise<number> {
  return (await quillVane.getMediaUploadStatus()).failed
}
