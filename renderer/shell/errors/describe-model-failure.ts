import { isRunErrorCode, RUN_ERRORS } from '../../../shared/assistant/run-errors.ts'
import { loadAssistantTexts, translate } from '../i18n/translate.ts'

/** Why no model could do it, in words for the author; undefined when something else went wrong. */
export async function describeModelFailure(error: unknown): Promise<string | undefined> {
  const { code, details } = error as { code?: string; details?: { reason?: string; said?: string } }
  if (code === 'MODEL_REQUIRED' || code === 'API_KEY_REQUIRED') return translate('dashboard.compose.noModel')
  if (!isRunErrorCode(details?.reason)) return undefined
  await loadAssistantTexts()
  const { reason, said } = details
  const quote = said ? ` ${translate('ai.assistant.runError.quote', { said })}` : ''
  return translate(`ai.assistant.runError.${RUN_ERRORS[reason]}`) + quote
}
