/*
 * Maps each kind of choice to the component that draws its indicator; it is a plain table lookup,
 * so a kind yields the same component on every call.
 */
import type { ComponentType } from 'react'
import { CheckboxIndicator } from './checkbox-indicator.tsx'
import type { IndicatorProps } from './indicator-props.ts'
import { RadioIndicator } from './radio-indicator.tsx'

type IndicatorKind = 'checkbox' | 'radio'

const INDICATORS: Record<IndicatorKind, ComponentType<IndicatorProps>> = {
  checkbox: CheckboxIndicator,
  radio: RadioIndicator,
}

/** The drawn indicator of a kind of choice. */
export function useIndicator(kind: IndicatorKind): ComponentType<IndicatorProps> {
  return INDICATORS[kind]
}
