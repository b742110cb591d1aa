/*
 * Draws every change of a stored call in full, one after the other. The call's arguments and
 * result are parsed, `worldChangesOf` turns them into changes, and each is named before its
 * content is drawn.
 */
import type { WorldChange } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { ChangeContent } from '../world/change-content.tsx'
import { type Told, worldChangesOf } from './changes.ts'
import { useNamedChange } from './names.ts'

/** All that one call has made, at full length. */
export function EarlierChanges({ item: { toolName, argsText, resultPreview } }: { item: ToolItem }) {
  const told: Told = { args: parsedRecord(argsText), result: parsedRecord(resultPreview) }
  return worldChangesOf(toolName, told).map((change, index) => (
    <Named key={index} change={change} told={told} />
  ))
}

/**
 * A component for each change keeps the hook out of a loop whose length varies.
 */
const Named = ({ change, told }: { change: WorldChange; told: Told }) => (
  <ChangeContent change={useNamedChange(change, told)} isWhole />
)
