interface RequiredOptions {
  isRequired?: boolean
  isOptional?: boolean
}

/** Whether a control must be filled in, for its `aria-required`. What is called optional never must. */
export function useResolvedRequired({ isRequired = false, isOptional = false }: RequiredOptions): boolean {
  return isRequired && !isOptional
}
