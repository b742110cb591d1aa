import { createContext, use } from 'react'

interface DialogContextValue {
  /** Drawn in the page instead of over it; such a dialog takes no focus. */
  isInline: boolean
  /** The id that the title takes, so that it names the dialog. */
  titleId: string
}

export const DialogContext = createContext<DialogContextValue | undefined>(undefined)

/** The dialog around the caller, or nothing outside any. */
export function useDialogContext(): DialogContextValue | undefined {
  return use(DialogContext)
}
