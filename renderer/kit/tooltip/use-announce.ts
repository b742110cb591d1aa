import { useEffect } from 'react'
import { announce, getRegions } from './live-regions.ts'

/** Answers `announce(message, politeness)`, which speaks through the page's live regions. */
export function useAnnounce(): typeof announce {
  // A region has to be there before its first message, or the message goes unheard.
  useEffect(() => void getRegions(), [])
  return announce
}
