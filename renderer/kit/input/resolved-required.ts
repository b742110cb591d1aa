import { useContext } from 'react'
import { FormLayoutContext } from './form-layout-context.ts'

interface RequiredOptions {
  isRequired?: boolean
  isOptional?: boolean
}

/** Whether a control must be filled in, for its `aria-required`. What is called optional never must. */
export function useResolvedRequired({ isRequired, isOptional }: RequiredOptions): boolean {
  const { defaultOptionality } = useContext(FormLayoutContext)
  if (isOptional) return false
  return isRequired ?? defaultOptionality === 'required'
}
