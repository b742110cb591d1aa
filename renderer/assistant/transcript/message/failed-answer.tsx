import { useNavigate } from '@tanstack/react-router'
import { RUN_ERRORS, type RunErrorCode } from '../../../../shared/assistant/run-errors.ts'
import type { AssistantTurn } from '../../../../shared/assistant/turn/index.ts'
import { RECEIVED_NOTICE } from '../../../../shared/research/index.ts'
import { Button } from '../../../kit/index.ts'
import { ErrorState, useAction, useTranslation } from '../../../shell/index.ts'
import { referencesOf, useModelChoice } from '../../composer/index.ts'
import { useAgentRunRegistry, useAgentRunSelector } from '../../runs/index.ts'
import { useNewConversation } from '../../use-new-conversation.ts'
import { authoredParts, messageText } from '../navigator/authored-turns.ts'
import { leftBehindBy } from './interrupted-notice.tsx'
import { useResend } from './use-resend.ts'

/** What the author mends in the settings before another attempt can work. */
const MENDED_IN_SETTINGS: ReadonlySet<RunErrorCode | undefined> = new Set([
  'authentication_required',
  'context_too_small',
  'model_unavailable',
  'network_unavailable',
  'permission_denied',
  'provider_quota_exhausted',
])
/** The same again would fail the same way. */
const FINAL: ReadonlySet<RunErrorCode | undefined> = new Set(['content_filtered', 'context_budget_exceeded'])

interface FailedAnswerProps {
  sessionId: string
  /** The novel that the conversation is about. */
  projectId: string | undefined
  turn: AssistantTurn
  /** Only what was asked last can be asked again. */
  isLatest: boolean
}

/** Why there is no answer, or not all of it, and the way on. */
export function FailedAnswer({ turn, isLatest, ...conversation }: FailedAnswerProps) {
  const { t } = useTranslation()
  const { code, message, isQuote } = turn.end!
  const quote = isQuote && message ? ` ${t('ai.assistant.runError.quote', { said: message })}` : ''
  const leftBehind = leftBehindBy(turn, t).join(' · ')
  return (
    <ErrorState>
      {code ? t(`ai.assistant.runError.${RUN_ERRORS[code]}`) : t('ai.assistant.interrupted.error')}
      {quote}
      {leftBehind && (
        <span className="block text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary) first-letter:uppercase">
          {leftBehind}
        </span>
      )}
      {isLatest && !FINAL.has(code) && <WaysOn {...conversation} turn={turn} />}
      {isLatest && code === 'context_budget_exceeded' && <StartNew {...conversation} />}
    </ErrorState>
  )
}

/** The only way on from a conversation that its model can't take in any more. */
function StartNew({ projectId }: Pick<FailedAnswerProps, 'projectId'>) {
  const { t } = useTranslation()
  const startNew = useNewConversation()
  return (
    <span className="mt-2 mb-1 block">
      <Button
        size="sm"
        label={t('ai.assistant.newConversation')}
        onClick={() =>
          void startNew(
            projectId === undefined ? { scopeType: 'global' } : { scopeType: 'project', projectId },
          )
        }
      />
    </span>
  )
}

/**
 * Where something was said or done already, the next answer goes on from there; otherwise the same is asked again. Words of
 * which only a notice is kept can't be: the model may still have them, as long as their message stays.
 */
function WaysOn({ sessionId, projectId, turn }: Omit<FailedAnswerProps, 'isLatest'>) {
  const { t, lang } = useTranslation()
  const navigate = useNavigate()
  const registry = useAgentRunRegistry()
  const models = useModelChoice(sessionId)
  const resend = useResend(sessionId, projectId)
  const goOn = t('ai.assistant.work.goOn')
  /** Not what this button has said for them after an earlier failure. */
  const question = useAgentRunSelector(sessionId, ({ messages }) =>
    messages.findLast((message) => message.role === 'user' && messageText(message) !== goOn),
  )
  // A run that went on for another one stands behind what that one has said and done.
  const isFirst = question?.runId === turn.runId
  const hasBegun = !isFirst || turn.items.some(({ kind }) => kind === 'text' || kind === 'tool')
  const attempt = useAction(async () => {
    const parts = question ? authoredParts(question) : []
    if (!hasBegun && question && !messageText(question).includes(RECEIVED_NOTICE))
      return resend(question, parts)
    return registry.start({
      sessionId,
      content: goOn,
      language: lang,
      // What the author has pointed at is still meant.
      references: referencesOf(parts, projectId, t),
      model: await models.whenKnown(),
    })
  }, 'ai.assistant.composer.sendFailed')
  return (
    <span className="mt-2 mb-1 flex flex-wrap items-center gap-2">
      {MENDED_IN_SETTINGS.has(turn.end?.code) && (
        <Button
          size="sm"
          label={t('nav.settings')}
          onClick={() => void navigate({ to: '/settings', search: { tab: 'ai' } })}
        />
      )}
      <Button
        size="sm"
        label={t(hasBegun ? 'ai.assistant.work.continue' : 'common.retry')}
        isLoading={attempt.isPending}
        onClick={() => void attempt.run()}
      />
      {attempt.error}
    </span>
  )
}
