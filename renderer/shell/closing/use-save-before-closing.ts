import { useEffect } from 'react'
import { flushEditorsAtTheEnd, flushEditorsForUpdate } from '../account/editor-saves.ts'
import { useLocalDataResetStore } from '../device/reset-store.ts'
import { quillVane } from '../quill-vane.ts'
import { useUpdateStore } from '../updates/update-store.ts'

/**
 * The main process asks for what the editors hold. On "prepare" something is about to end this window: from then on
 * the page takes no input, so that nothing can be typed that would not be saved, until "resume" says that it stays.
 * On "freeze" it does the same with nothing to save. On "save" somebody else is about to write, and the author writes on.
 */
export function useSaveBeforeClosing(): void {
  useEffect(() => {
    let writtenIn: HTMLElement | undefined
    const refuseKey = (event: KeyboardEvent) => {
      event.stopPropagation()
      // A question of the program stands beside the page, and its buttons take keys.
      if (event.target instanceof Node && !document.body.contains(event.target)) return
      event.preventDefault()
    }
    const save = async (requestId: string, flush: () => Promise<void>) => {
      const saved = await flush().then(
        () => true,
        () => false,
      )
      // The main process gives up by itself when no answer comes.
      await quillVane.updateEditorsReady({ requestId, saved }).catch(() => {})
    }
    const prepare = () => {
      if (document.activeElement instanceof HTMLElement && !document.body.inert) {
        writtenIn = document.activeElement
        writtenIn.blur()
      }
      document.body.inert = true
      document.addEventListener('keydown', refuseKey, true)
    }
    const resume = () => {
      document.body.inert = false
      document.removeEventListener('keydown', refuseKey, true)
      writtenIn?.focus({ preventScroll: true })
    }
    const stop = quillVane.onUpdatePrepareEditors(({ requestId, phase, reason }) => {
      if (phase !== 'save') {
        useLocalDataResetStore.setState({ terminal: reason === 'reset' })
        useUpdateStore.setState({ isPreparing: reason === 'update' })
      }
      if (phase === 'resume') return resume()
      if (phase !== 'save') prepare()
      if (phase === 'freeze') return
      void save(requestId, phase === 'save' ? flushEditorsForUpdate : flushEditorsAtTheEnd)
    })
    return () => {
      document.removeEventListener('keydown', refuseKey, true)
      stop()
      document.body.inert = false
    }
  }, [])
}
