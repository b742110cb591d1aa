import { type ReactNode, useEffect } from 'react'
import { createPortal } from 'react-dom'
import { create } from 'zustand'

interface RaisedBannerState {
  isRaised: boolean
  /** Where its words stand while it is open. */
  place: HTMLElement | null
}

export const useRaisedBannerStore = create<RaisedBannerState>()(() => ({ isRaised: false, place: null }))

/** The chapter on the paper was deleted elsewhere: said over the page for as long as this is drawn. */
export function ChapterClosureBanner({ children }: { children: ReactNode }) {
  const place = useRaisedBannerStore((banner) => banner.place)
  useEffect(() => {
    useRaisedBannerStore.setState({ isRaised: true })
    return () => useRaisedBannerStore.setState({ isRaised: false })
  }, [])
  return place && createPortal(children, place)
}
