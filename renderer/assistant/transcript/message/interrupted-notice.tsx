import { RUN_ERRORS } from '../../../../shared/assistant/run-errors.ts'
import type { AssistantTurn, LeftBehind } from '../../../../shared/assistant/turn/index.ts'
import { useTranslation } from '../../../shell/index.ts'

const CLAUSES = ['committed', 'notStarted', 'unknown'] as const satisfies readonly (keyof LeftBehind)[]

/** Says under an answer that it ended early, and what its tools had done by then. */
export function InterruptedTurnNoticeLine({ turn: { end, leftBehind } }: { turn: AssistantTurn }) {
  const { t } = useTranslation()
  if (!end || end.status === 'completed') return null
  const clauses = CLAUSES.flatMap((name) => {
    const count = leftBehind?.[name] ?? 0
    return count > 0 ? t(`ai.assistant.interrupted.${name}`, { count }) : []
  })
  const ending = end.code
    ? t(`ai.assistant.runError.${RUN_ERRORS[end.code]}`)
    : t(`ai.assistant.interrupted.${end.status}`)
  const quote =
    end.isQuote && end.message ? ` ${t('ai.assistant.runError.quote', { said: end.message })}` : ''
  return (
    <p className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary) select-text">
      {[ending + quote, ...clauses].join(' · ')}
    </p>
  )
}
