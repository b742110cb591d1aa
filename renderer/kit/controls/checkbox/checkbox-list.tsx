import { useMemo, type ReactNode } from 'react'
import type { ListSettings } from '../../list/list-context.ts'
import { List } from '../../list/list.tsx'
import { useGroupField, type GroupFieldProps } from '../field/use-group-field.tsx'
import { CheckboxListContext } from './checkbox-list-context.ts'

interface CheckboxListProps
  extends
    Omit<GroupFieldProps, 'isOptional' | 'isRequired'>,
    Partial<Pick<ListSettings, 'density' | 'hasDividers'>> {
  /** The values of the ticked items. Without it each item says by itself whether it is ticked. */
  value?: readonly string[]
  onChange?: (nextValues: string[], toggledValue: string) => void
  isReadOnly?: boolean
  /** The item whose change is under way. */
  loadingValue?: string
  children?: ReactNode
}

/** Several boxes to tick, under one label. */
export function CheckboxList({
  value,
  onChange,
  isReadOnly = false,
  loadingValue,
  density,
  hasDividers,
  children,
  ...field
}: CheckboxListProps) {
  const { labelID, describedBy, hasDisabledMessage, groupRef, renderField } = useGroupField(field)
  const { isDisabled = false } = field
  const settings = useMemo(
    () => ({ value, onChange, isDisabled, isReadOnly, loadingValue, hasDisabledMessage }),
    [value, onChange, isDisabled, isReadOnly, loadingValue, hasDisabledMessage],
  )
  return renderField(
    <div ref={groupRef} role="group" aria-labelledby={labelID} aria-describedby={describedBy}>
      <List density={density} hasDividers={hasDividers}>
        <CheckboxListContext value={settings}>{children}</CheckboxListContext>
      </List>
    </div>,
  )
}
