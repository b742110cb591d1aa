import type { AssistantTurn, LeftBehind } from '../../../../shared/assistant/turn/index.ts'
import { type Translate, useTranslation } from '../../../shell/index.ts'

const CLAUSES = ['committed', 'notStarted', 'unknown'] as const satisfies readonly (keyof LeftBehind)[]

/** What the tools of an answer had done when it ended early. */
export const leftBehindBy = ({ leftBehind }: AssistantTurn, t: Translate): string[] =>
  CLAUSES.flatMap((name) => {
    const count = leftBehind?.[name] ?? 0
    return count > 0 ? t(`ai.assistant.interrupted.${name}`, { count }) : []
  })

/** Says under an answer that it was stopped or cut off. */
export function InterruptedTurnNoticeLine({ turn }: { turn: AssistantTurn }) {
  const { t } = useTranslation()
  const { end } = turn
  if (!end || end.status === 'completed') return null
  return (
    <p className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary) select-text">
      {[t(`ai.assistant.interrupted.${end.status}`), ...leftBehindBy(turn, t)].join(' · ')}
    </p>
  )
}
