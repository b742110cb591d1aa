/*
 * Turns the state of the nudge into one card, or into nothing, and keeps no state of its own. The
 * stages are tested one after the other and each returns its own line; whatever is left,
 * "enabling" among it, falls through to the offer with its buttons. All of them share one layout,
 * which changes with whether a title is given.
 */
import { Cloud, CloudAlert, CloudCheck, TriangleAlert, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, Card, Heading, Icon, Spinner, Text } from '../../kit/index.ts'
import { cn } from '../cn.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import type { CloudSyncNudge } from './use-cloud-sync-nudge.ts'

/** The offer to switch cloud sync on, and what becomes of it. */
export function CloudSyncCard({ nudge, className }: { nudge: CloudSyncNudge; className?: string }) {
  const { t } = useTranslation()
  const { isVisible, stage, failure, facts, enable, dismiss } = nudge
  if (!isVisible) return null
  if (stage === 'vault-mismatch') {
    return (
      <Line
        className={className}
        icon={<Sign icon={TriangleAlert} color="warning" />}
        title={t('dashboard.cloudSyncNudge.mismatchTitle')}
      >
        {t('dashboard.cloudSyncNudge.mismatchBody')}
      </Line>
    )
  }
  if (stage === 'needs-attention') {
    // The button calls the same enable as the first offer, so trying again takes the same path as
    // switching on.
    const retry = <Button label={t('dashboard.cloudSyncNudge.retry')} clickAction={enable} />
    return (
      <Line
        className={className}
        icon={<Sign icon={TriangleAlert} color="warning" />}
        isStatus
        action={retry}
      >
        {t(failure ? `sync.health.failure.${failure}` : 'dashboard.cloudSyncNudge.failedBody')}
      </Line>
    )
  }
  if (stage === 'enabled') {
    return (
      <Line className={className} icon={<Sign icon={CloudCheck} color="success" />} isStatus>
        {t('dashboard.cloudSyncNudge.enabledBody')}
      </Line>
    )
  }
  // A failure while the sync still runs swaps the spinner for a warning and names the reason, but
  // offers no button, unlike the stage that needs attention.
  if (stage === 'syncing' || stage === 'retrying') {
    return (
      <Line
        className={className}
        icon={failure ? <Sign icon={CloudAlert} color="warning" /> : <Spinner size="sm" shade="subtle" />}
        isStatus
      >
        {t(failure ? `sync.health.failure.${failure}` : 'sync.feedback.preparing')}
      </Line>
    )
  }
  // Until the facts are there this compares undefined with 0 and is false, so the ordinary offer
  // is shown. When it is true, TypeScript also knows that the facts exist, which the title below
  // relies on.
  const isShelfEmpty = facts?.liveProjectCount === 0
  // While enabling, the main button shows that it is loading and the one for dismissing goes away.
  // On an empty shelf that second button is left out altogether.
  const isEnabling = stage === 'enabling'
  return (
    <Line
      className={className}
      icon={<Sign icon={Cloud} />}
      title={
        isShelfEmpty
          ? t('dashboard.cloudSyncNudge.cloudTitle', { count: facts.cloudProjectCount ?? 0 })
          : t('dashboard.cloudSyncNudge.title')
      }
      action={
        <>
          <Button
            variant={isShelfEmpty ? 'primary' : 'secondary'}
            label={t(isEnabling ? 'dashboard.cloudSyncNudge.enabling' : 'dashboard.cloudSyncNudge.enable')}
            isLoading={isEnabling}
            onClick={() => void enable()}
          />
          {!isShelfEmpty && !isEnabling && (
            <Button
              variant="ghost"
              size="sm"
              isIconOnly
              icon={X}
              label={t('dashboard.cloudSyncNudge.dismiss')}
              onClick={dismiss}
            />
          )}
        </>
      }
    >
      {t(isShelfEmpty ? 'dashboard.cloudSyncNudge.cloudBody' : 'dashboard.cloudSyncNudge.body')}
    </Line>
  )
}

interface LineProps {
  icon: ReactNode
  title?: string
  action?: ReactNode
  /** Whether a change of it is read aloud. */
  isStatus?: boolean
  className?: string
  children: ReactNode
}

/**
 * With a title the icon moves up beside it and the text steps back to the secondary colour;
 * without one the icon is centred and the text takes the primary colour.
 */
function Line({ icon, title, action, isStatus, className, children }: LineProps) {
  return (
    <Card
      padding={0}
      role={isStatus ? 'status' : undefined}
      className={cn('flex items-center gap-3 py-3 ps-4 pe-2', className)}
    >
      <span className={cn('flex shrink-0', title && 'mt-0.5 self-start')}>{icon}</span>
      <div className="min-w-0 grow">
        {title !== undefined && (
          <Heading level={4} accessibilityLevel={2}>
            {title}
          </Heading>
        )}
        <Text as="p" color={title === undefined ? 'primary' : 'secondary'}>
          {children}
        </Text>
      </div>
      {action}
    </Card>
  )
}

/**
 * Whole class names, because Tailwind finds only those that stand literally in the source; one put
 * together from a colour name would get no style.
 */
const COLORS = { warning: 'text-(--color-text-warning)', success: 'text-(--color-text-success)' }

/**
 * Hidden from screen readers, since the words in the line carry the message. Without a colour the
 * icon takes that of the text around it.
 */
function Sign({ icon, color }: { icon: typeof Cloud; color?: keyof typeof COLORS }) {
  return (
    <span aria-hidden="true" className={cn('flex', color && COLORS[color])}>
      <Icon icon={icon} />
    </span>
  )
}
