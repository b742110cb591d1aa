import type { ReactNode } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import type { InputStatusType } from '../../input/use-input-status-icon.tsx'

export interface FieldStatusDescriptor {
  type: InputStatusType
  message?: ReactNode
  /** The id of the message, when the control needs to know another than the usual one. */
  messageID?: string
}

/** Where a status shows its message: touching the control, under it with an icon, or in a tooltip on an icon. */
export type FieldStatusVariant = 'attached' | 'detached' | 'tooltip'

interface FieldTexts {
  description?: ReactNode
  descriptionID?: string
  status?: FieldStatusDescriptor
  statusVariant?: FieldStatusVariant
}

/**
 * The ids of a field's description and status message, each only while that text is there. `Field` writes
 * them on its texts, and a control lists them in its `aria-describedby`.
 */
export function fieldIds(inputID: string | undefined, texts: FieldTexts) {
  const { description, descriptionID, status, statusVariant } = texts
  const hasMessage = isShown(status?.message) && statusVariant !== 'tooltip'
  return {
    descriptionID: isShown(description) ? (descriptionID ?? suffixed(inputID, 'desc')) : undefined,
    statusID: hasMessage ? (status?.messageID ?? suffixed(inputID, 'status')) : undefined,
  }
}

/** Several ids as one attribute; absent without any. */
export function joinIds(...ids: (string | undefined)[]): string | undefined {
  return ids.filter(Boolean).join(' ') || undefined
}

function suffixed(id: string | undefined, suffix: string) {
  return id === undefined ? undefined : `${id}-${suffix}`
}
