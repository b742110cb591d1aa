import { Button } from '../../kit/index.ts'
import { ErrorState, type MessageKey, useTranslation } from '../../shell/index.ts'

interface ProjectLoadErrorProps {
  messageKey: MessageKey
  /** Absent for a novel that is gone: asking again would bring nothing. */
  onRetry: (() => void) | undefined
  onBackToLibrary: () => void
}

/** In place of a novel that could not be read. */
export function ProjectLoadError({ messageKey, onRetry, onBackToLibrary }: ProjectLoadErrorProps) {
  const { t } = useTranslation()
  return (
    <div className="grid h-full place-items-center">
      <ErrorState
        action={
          <>
            {onRetry && <Button label={t('common.retry')} onClick={onRetry} />}
            <Button
              variant={onRetry && 'ghost'}
              label={t('novel.workspace.backToLibrary')}
              onClick={onBackToLibrary}
            />
          </>
        }
      >
        {t(messageKey)}
      </ErrorState>
    </div>
  )
}
