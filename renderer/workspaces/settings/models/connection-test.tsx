/*
 * Draws a button that starts a connection test and, beside it, either the error of the call or the
 * outcome of the test. The parent owns both the running test and its result and passes them in, so
 * nothing is remembered here. A failed outcome goes through describe, which prefers a reason the
 * author can act on and falls back to the status code, then to a general sentence.
 */
import type {
  ConnectionFailure,
  ModelProviderConnectionTestResult,
} from '../../../../shared/models/records.ts'
import { Button } from '../../../kit/index.ts'
import { type MessageKey, StatusMessage, useTranslation } from '../../../shell/index.ts'

/** What the author can do about it. Anything else is told by the server's status alone. */
const REASONS: Partial<Record<ConnectionFailure, MessageKey>> = {
  API_KEY_REQUIRED: 'settings.models.test.keyRequired',
  KEY_UNFIT: 'common.refusal.keyUnfit',
  KEY_STORE_LOCKED: 'settings.models.test.keyStoreLocked',
  ADDRESS_REFUSED: 'settings.models.addressRefused',
  INCOMPLETE: 'settings.models.test.incomplete',
  network_unavailable: 'settings.models.test.unreachable',
  authentication_required: 'settings.models.test.keyRefused',
  permission_denied: 'settings.models.test.accessDenied',
  model_unavailable: 'settings.models.test.modelUnknown',
  provider_quota_exhausted: 'settings.models.test.quotaExhausted',
  service_busy: 'settings.models.test.busy',
  scheduler_exhausted: 'settings.models.test.busy',
  provider_unavailable: 'settings.models.test.serverFault',
  invalid_request: 'settings.models.test.notUnderstood',
  tools_refused: 'settings.models.test.toolsRefused',
}

interface ConnectionTestProps {
  /**
   * The value that run resolves to is ignored, because the outcome arrives through result. error
   * is about a call that failed; a test that ran and found a fault comes as a result with ok
   * false.
   */
  test: { run: () => Promise<unknown>; isPending: boolean; error: string | undefined }
  result: ModelProviderConnectionTestResult | undefined
  /** The dialog shows something else than what was tested. */
  isOfSavedSettings: boolean
}

export function ConnectionTest({ test, result, isOfSavedSettings }: ConnectionTestProps) {
  const { t, lang } = useTranslation()
  return (
    <div className="flex flex-wrap items-start gap-x-3 gap-y-2">
      <Button
        variant="secondary"
        size="sm"
        label={t('settings.models.testConnection')}
        isLoading={test.isPending}
        onClick={() => {
          // A click while a test is pending starts no second one.
          if (!test.isPending) void test.run()
        }}
      />
      {test.error && (
        <StatusMessage tone="error" className="min-w-0 grow basis-60 pt-1">
          {test.error}
        </StatusMessage>
      )}
      {result && !test.isPending && !test.error && (
        <StatusMessage tone={result.ok ? 'success' : 'error'} className="min-w-0 grow basis-60 pt-1">
          <span className={result.ok ? 'text-(--color-text-success)' : 'text-(--color-text-error)'}>
            {result.ok ? t('settings.models.test.connected') : describe(result, t)}
          </span>
          <span className="ms-2 text-sm text-(--color-text-secondary)">
            {formatTestTime(result.testedAt, lang)}
            {isOfSavedSettings && ` · ${t('settings.models.test.savedSettings')}`}
          </span>
        </StatusMessage>
      )}
    </div>
  )
}

function describe(
  { reason, statusCode }: ModelProviderConnectionTestResult,
  t: ReturnType<typeof useTranslation>['t'],
): string {
  // A missing reason and one that REASONS does not list both leave key undefined. So
  // 'service_busy' with status 429 reads as busy, while status 418 without a listed reason is told
  // by its number.
  const key = reason && REASONS[reason]
  if (key) return t(key)
  return statusCode === undefined
    ? t('settings.models.testConnectionFailed')
    : t('settings.models.test.refused', { status: statusCode })
}

/**
 * testedAt counts milliseconds, as Date expects. The h23 cycle gives 13:05 and 00:05 in whatever
 * language, without AM or PM.
 */
const formatTestTime = (testedAt: number, language: string) =>
  new Date(testedAt).toLocaleTimeString(language, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
