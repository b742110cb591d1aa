import { createContext } from 'react'

/** What a form tells its fields. */
export interface FormLayout {
  direction: 'vertical' | 'horizontal-labels'
  /** What fields are that say nothing about themselves; the form has said so once for all of them. */
  defaultOptionality?: 'required' | 'optional'
}

export const FormLayoutContext = createContext<FormLayout>({ direction: 'vertical' })
