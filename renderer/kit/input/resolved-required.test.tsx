/*
 * Renders the hook under a form context and checks how a field's own flags and the form's default
 * settle on one boolean.
 */
import { renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { FormLayoutContext, type FormLayout } from './form-layout-context.ts'
import { useResolvedRequired } from './resolved-required.ts'

// An explicit `isRequired` beats the form either way, as in rows three and four; `isOptional`
// beats even `isRequired: true`.
test.each([
  [{}, undefined, false],
  [{}, 'required', true],
  [{ isRequired: false }, 'required', false],
  [{ isRequired: true }, 'optional', true],
  [{ isRequired: true, isOptional: true }, 'required', false],
] as const)('%o in a form of %s fields: %s', (field, defaultOptionality, isRequired) => {
  const form: FormLayout = { direction: 'vertical', defaultOptionality }
  const { result } = renderHook(() => useResolvedRequired(field), {
    wrapper: ({ children }) => <FormLayoutContext value={form}>{children}</FormLayoutContext>,
  })
  expect(result.current).toBe(isRequired)
})
