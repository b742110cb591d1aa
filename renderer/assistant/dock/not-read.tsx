import {
  actionErrorKey,
  Delayed,
  ErrorState,
  LoadingState,
  type Read,
  useTranslation,
} from '../../shell/index.ts'

/** In the place of something that has not come yet, or could not be read. */
export function NotRead({ error, refresh }: Pick<Read<unknown>, 'error' | 'refresh'>) {
  const { t } = useTranslation()
  if (error === undefined)
    return (
      <Delayed>
        <LoadingState>{t('ai.assistant.artifact.loading')}</LoadingState>
      </Delayed>
    )
  return (
    <ErrorState retry={refresh}>{t(actionErrorKey(error, 'ai.assistant.artifact.unreadable'))}</ErrorState>
  )
}
