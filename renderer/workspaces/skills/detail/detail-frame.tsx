/*
 * Frames one open skill: a way back, a failure or loading message, then the content. The content
 * is rendered whatever the two flags say, so the caller passes nothing when it has nothing to
 * show. A container query hides the back button once the skills container is at least 760px wide.
 */
import { ArrowLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '../../../kit/index.ts'
import { cn, Delayed, ErrorState, LoadingState, useTranslation } from '../../../shell/index.ts'

interface DetailFrameProps {
  label: string
  className?: string
  /**
   * This and hasFailed are independent: the caller keeps them apart, since both messages would
   * show if both were true.
   */
  isLoading: boolean
  hasFailed: boolean
  onRetry: () => Promise<void>
  /** To the list, where there is no room for both. */
  onBack: () => void
  children: ReactNode
}

/** The place beside a list of skills, for the one that is open. */
export function DetailFrame({
  label,
  className,
  isLoading,
  hasFailed,
  onRetry,
  onBack,
  children,
}: DetailFrameProps) {
  const { t } = useTranslation()
  return (
    <section
      aria-label={label}
      className={cn(
        '@container flex min-h-0 min-w-0 flex-col border-s border-(--color-border) px-8 pt-10 @max-[520px]:px-4',
        className,
      )}
    >
      <Button
        variant="ghost"
        size="sm"
        icon={ArrowLeft}
        label={t('nav.skills')}
        onClick={onBack}
        className="-ms-2 mb-2 self-start @min-[760px]/skills:hidden"
      />
      {hasFailed && <ErrorState retry={onRetry}>{t('novel.settings.skills.bodyError')}</ErrorState>}
      {isLoading && (
        <Delayed>
          <LoadingState>{t('novel.settings.skills.bodyLoading')}</LoadingState>
        </Delayed>
      )}
      {children}
    </section>
  )
}
