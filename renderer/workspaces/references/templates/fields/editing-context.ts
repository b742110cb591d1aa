import { createContext, useContext } from 'react'
import type { TemplateChoice, TemplateParameter } from '../../../../../shared/templates/index.ts'
import type { TemplateEdit } from '../draft/edits.ts'

interface TemplateEditing {
  /** What texts can name. */
  parameters: readonly TemplateParameter[]
  choices: readonly TemplateChoice[]
  change: (edit: TemplateEdit) => void
  /** Removes an item unless something points at it, and says whether it did. */
  remove: (at: string) => boolean
  /** By field, what is wrong there. */
  faults: ReadonlyMap<string, string>
  /** By field, what others have saved there meanwhile. */
  unseen: ReadonlyMap<string, string>
  /** The field that the author is led to: its entry opens. */
  target: { at: string } | undefined
  lead: (at: string) => void
}

export const TemplateEditingContext = createContext<TemplateEditing | undefined>(undefined)

export function useTemplateEditing(): TemplateEditing {
  const editing = useContext(TemplateEditingContext)
  if (!editing) throw new Error('Fields of a template must stand in its editor')
  return editing
}
