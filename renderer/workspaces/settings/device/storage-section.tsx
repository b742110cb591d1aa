/*
 * Shows how much space the program uses on this computer, split into the current account and the
 * rest. A hook measures on mount, every minute, and when the window gains focus or the page's
 * visibility changes, and it ties each reading to the signed-in user. The section turns that into
 * loading, failed or filled views, and passes a language-aware size formatter on to its parts.
 */
import { useEffect, useState } from 'react'
import type { LocalStorageUsage } from '../../../../shared/device/index.ts'
import {
  formatBytes,
  type MessageKey,
  quillVane,
  StatusMessage,
  useAuthStore,
  useTranslation,
} from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'

/**
 * 60,000 milliseconds, so one measurement a minute while the page is visible.
 */
const REFRESH_MS = 60_000

type Account = NonNullable<LocalStorageUsage['currentAccount']>

/**
 * These names are read from the current account, whereas those in REST are read from the usage
 * itself. The types tie each label to a field that exists there.
 */
const OWN: readonly [MessageKey, keyof Account][] = [
  ['settings.storage.database', 'databaseBytes'],
  ['settings.storage.wal', 'walBytes'],
  ['settings.storage.media', 'mediaBytes'],
  ['settings.storage.recovery', 'recoveryBytes'],
  ['settings.storage.cache', 'cacheBytes'],
  ['settings.storage.other', 'otherBytes'],
]
const REST: readonly [MessageKey, 'otherAccountsBytes' | 'sharedBytes' | 'pendingResetBytes'][] = [
  ['settings.storage.otherAccounts', 'otherAccountsBytes'],
  ['settings.storage.shared', 'sharedBytes'],
  ['settings.storage.pendingReset', 'pendingResetBytes'],
]

/** What the program keeps on this computer, measured anew while somebody looks at it. */
function useLocalStorage(): { usage?: LocalStorageUsage; hasFailed: boolean } {
  const owner = useAuthStore(({ user }) => user?.id)
  // The reading is stored with its owner, so that figures of one account are not shown under
  // another.
  const [read, setRead] = useState<{ owner?: string; usage?: LocalStorageUsage }>()
  useEffect(() => {
    let isGone = false
    // Belongs to this run of the effect, so a new owner's first measurement is not held up by one
    // still pending for the previous owner.
    let isAsking = false
    const refresh = async () => {
      // Focus and visibility events can come close together; a second request is dropped while one
      // is under way. A hidden page is not measured.
      if (isAsking || document.hidden) return
      isAsking = true
      // Failure becomes an undefined usage. It is stored like any reading, so a failed refresh
      // replaces earlier figures with the failure text until a later one succeeds.
      const usage = await quillVane.getLocalStorageUsage().catch(() => undefined)
      isAsking = false
      // An answer that arrives after unmounting or a change of owner is discarded.
      if (!isGone) setRead({ owner, usage })
    }
    const look = () => void refresh()
    look()
    const timer = setInterval(look, REFRESH_MS)
    window.addEventListener('focus', look)
    document.addEventListener('visibilitychange', look)
    return () => {
      isGone = true
      clearInterval(timer)
      window.removeEventListener('focus', look)
      document.removeEventListener('visibilitychange', look)
    }
  }, [owner])
  // After a switch from user a to user b, the reading of a no longer counts, and the view shows
  // loading rather than a failure. When nobody is signed in, both owners are undefined and match
  // even before the first reading, so hasFailed must also check that a reading exists.
  const isOurs = read?.owner === owner
  return { usage: isOurs ? read?.usage : undefined, hasFailed: isOurs && read !== undefined && !read.usage }
}

export function LocalStorageSection() {
  const { t, lang } = useTranslation()
  const { usage, hasFailed } = useLocalStorage()
  if (!usage) return <SettingsRow label={t(hasFailed ? 'settings.storage.failed' : 'common.loading')} />
  const { currentAccount, totalBytes } = usage
  const size = (bytes: number) => formatBytes(bytes, lang)
  return (
    <div className="flex flex-wrap gap-x-10 gap-y-6 border-t border-(--color-border) pt-3">
      <div className="min-w-60 grow basis-0">
        <p className="sr-only">{t('settings.storage.total')}</p>
        <p className="text-[24px] leading-8 font-semibold tabular-nums">{size(totalBytes)}</p>
        {!usage.complete && <StatusMessage tone="warning">{t('settings.storage.partial')}</StatusMessage>}
        <Notes usage={usage} size={size} />
      </div>
      <div className="flex flex-wrap gap-x-10 gap-y-6">
        {currentAccount && (
          <Sizes
            title={t('settings.storage.currentAccount')}
            rows={OWN.map(([key, name]) => [t(key), size(currentAccount[name])])}
          />
        )}
        <Sizes
          title={t('settings.storage.rest')}
          rows={REST.map(([key, name]) => [t(key), size(usage[name])])}
        />
      </div>
    </div>
  )
}

/**
 * The label serves as the row's key, so labels within one table have to differ.
 */
function Sizes({ title, rows }: { title: string; rows: readonly (readonly [string, string])[] }) {
  return (
    <div className="w-56 @max-[520px]:w-full">
      <h3 className="text-sm leading-5 text-(--color-text-secondary)">{title}</h3>
      <dl>
        {rows.map(([label, value]) => (
          <div key={label} className="flex justify-between gap-4 py-0.5">
            <dt>{label}</dt>
            <dd className="shrink-0 tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
    </div>
  )
}

/**
 * Collects the remarks under the total. Maintenance, reclaimable space and the last run are
 * mentioned only if there is a current account; otherwise the general note on file sizes stands
 * alone.
 */
function Notes({ usage, size }: { usage: LocalStorageUsage; size: (bytes: number) => string }) {
  const { t, lang } = useTranslation()
  const { currentAccount, reclaimableBytes, maintenanceSupported, lastMaintenance } = usage
  const notes = [t('settings.storage.fileSizes')]
  if (currentAccount) {
    // An unknown reclaimable size is null and shown as a dash, while a known 0 is formatted as a
    // size.
    notes.push(
      t(maintenanceSupported ? 'settings.storage.automatic' : 'settings.storage.unsupported'),
      t('settings.storage.reclaimable', { size: reclaimableBytes === null ? '—' : size(reclaimableBytes) }),
      lastMaintenance
        ? t('settings.storage.lastRun', {
            date: new Intl.DateTimeFormat(lang, { dateStyle: 'short', timeStyle: 'short' }).format(
              lastMaintenance.completedAt,
            ),
            size: size(lastMaintenance.reclaimedBytes),
          })
        : t('settings.storage.neverRun'),
    )
  }
  return (
    <div>
      {notes.map((note) => (
        <p key={note} className="text-sm leading-5 text-(--color-text-secondary)">
          {note}
        </p>
      ))}
    </div>
  )
}
