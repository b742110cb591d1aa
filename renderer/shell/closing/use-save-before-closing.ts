import { useEffect } from 'react'
import { flushEditorsForUpdate } from '../account/editor-saves.ts'
import { quillVane } from '../quill-vane.ts'

/**
 * Something is about to end this window and asks for what its editors hold. From then on the page takes no
 * input, so that nothing can be typed that would not be saved; "resume" means that the window stays.
 */
export function useSaveBeforeClosing(): void {
  useEffect(() => {
    let writtenIn: HTMLElement | undefined
    const refuseKey = (event: KeyboardEvent) => {
      if (!document.body.inert) return
      event.preventDefault()
      event.stopPropagation()
    }
    const prepare = async (requestId: string) => {
      if (document.activeElement instanceof HTMLElement && !document.body.inert) {
        writtenIn = document.activeElement
        writtenIn.blur()
      }
      document.body.inert = true
      const saved = await flushEditorsForUpdate().then(
        () => true,
        () => false,
      )
      // The main process gives up by itself when no answer comes.
      await quillVane.updateEditorsReady({ requestId, saved }).catch(() => {})
    }
    document.addEventListener('keydown', refuseKey, true)
    const resume = () => {
      document.body.inert = false
      writtenIn?.focus({ preventScroll: true })
    }
    const stop = quillVane.onUpdatePrepareEditors(({ requestId, phase }) => {
      if (phase === 'prepare') void prepare(requestId)
      else resume()
    })
    return () => {
      document.removeEventListener('keydown', refuseKey, true)
      stop()
      document.body.inert = false
    }
  }, [])
}
