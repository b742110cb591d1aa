/*
 * Two controls for single values of a template: a pick from a list and a number. Neither keeps
 * state of its own. What they show is the `value` they are given, so a change is seen once it has
 * gone through `change` as a `put` edit and come back from the parent. The path `at` serves three
 * ends: it addresses that edit, finds the fault to show, and marks the element in the page.
 */
import type { ReactNode } from 'react'
import { NumberInput } from '../../../../kit/index.ts'
import { Selector } from '../../../../shell/index.ts'
import { put } from '../draft/edits.ts'
import { useTemplateEditing } from './editing-context.ts'

interface ChoiceFieldProps {
  at: string
  label: string
  value: string | undefined
  options: readonly { value: string; label: ReactNode; description?: string }[]
  /** What stands there while nothing is chosen; then the choice can be taken back. */
  none?: string
}

export function ChoiceField({ at, label, value, options, none }: ChoiceFieldProps) {
  const { change, faults } = useTemplateEditing()
  const fault = faults.get(at)
  return (
    <div data-at={at}>
      <Selector
        label={label}
        width="100%"
        value={value ?? ''}
        options={none === undefined ? options : [{ value: '', label: none }, ...options]}
        hasSearch={options.length > 12}
        status={fault ? { type: 'error', message: fault } : undefined}
        onChange={(chosen) => change(put(at, chosen || undefined))}
      />
    </div>
  )
}

interface NumberFieldProps {
  at: string
  label: string
  value: number | undefined
  min?: number
  max?: number
  unit?: string
  canBeEmpty?: boolean
  isInteger?: boolean
}

/**
 * `limits` holds what is left of the props, `min`, `max` and `unit`. It is spread first, so the
 * props written out after it win.
 */
export function NumberField({
  at,
  label,
  value,
  canBeEmpty = false,
  isInteger = true,
  ...limits
}: NumberFieldProps) {
  const { change, faults } = useTemplateEditing()
  const fault = faults.get(at)
  return (
    <div data-at={at}>
      <NumberInput
        {...limits}
        label={label}
        width="100%"
        value={value ?? null}
        isIntegerOnly={isInteger}
        isWheelEnabled={false}
        hasClear={canBeEmpty}
        status={fault ? { type: 'error', message: fault } : undefined}
        onChange={(number) => {
          // A cleared input reports null. Where the field must not be empty, that is dropped and
          // the draft keeps its last number; otherwise `undefined` is put. A 0 passes both tests
          // and stays a number.
          if (number !== null || canBeEmpty) change(put(at, number ?? undefined))
        }}
      />
    </div>
  )
}
