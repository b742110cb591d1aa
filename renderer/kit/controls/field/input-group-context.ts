import { createContext, useContext } from 'react'

/** What a group tells the inputs inside it, which then draw no frame, label or status of their own. */
interface InputGroupSettings {
  isInGroup: boolean
  labelID?: string
  /** The ids of the group's description and status message. */
  describedByIDs?: string
}

export const InputGroupContext = createContext<InputGroupSettings>({ isInGroup: false })

export function useInputGroup(): InputGroupSettings {
  return useContext(InputGroupContext)
}
