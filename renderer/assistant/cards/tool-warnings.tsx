/*
 * Draws a warning for each entry under details.warnings of a call's result that has a message to
 * show.
 */
import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { isRecord, parsedRecord } from '../../../shared/json.ts'
import { StatusMessage } from '../../shell/index.ts'
import { recordsOf, textOf } from './result.ts'

/** What the author should know of a call that has gone through. */
export function ToolWarnings({ item: { resultPreview } }: { item: ToolItem }) {
  const { details } = parsedRecord(resultPreview)
  // A result may come without details, and reading warnings from undefined would throw, so
  // isRecord is asked first.
  const warnings = recordsOf(isRecord(details) ? details.warnings : undefined)
  return warnings.flatMap(({ message }) =>
    textOf(message) ? (
      <StatusMessage key={String(message)} tone="warning">
        {String(message)}
      </StatusMessage>
    ) : (
      []
    ),
  )
}
