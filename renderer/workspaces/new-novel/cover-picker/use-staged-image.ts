import { useCallback, useState } from 'react'
import type { ImagePurpose, StagedImage } from '../../../../shared/media/index.ts'
import { type MessageKey, pictureErrorKey, quillVane } from '../../../shell/index.ts'

export interface StagedImageChoice {
  staged: StagedImage | null
  /** Why the last choice could not be taken. */
  errorKey: MessageKey | undefined
  choose: () => Promise<void>
  clear: () => Promise<void>
}

/** A picture that the author has chosen but not saved. Whoever leaves without saving clears it. */
export function useStagedImage(purpose: ImagePurpose): StagedImageChoice {
  const [staged, setStaged] = useState<StagedImage | null>(null)
  const [errorKey, setErrorKey] = useState<MessageKey>()

  const choose = useCallback(async () => {
    setErrorKey(undefined)
    try {
      const chosen = await quillVane.stageUploadedImage({ purpose })
      if (!chosen) return
      discard(staged)
      setStaged(chosen)
    } catch (error) {
      setErrorKey(pictureErrorKey(error))
    }
  }, [purpose, staged])

  const clear = useCallback(async () => {
    setErrorKey(undefined)
    discard(staged)
    setStaged(null)
  }, [staged])

  return { staged, errorKey, choose, clear }
}

/** Nothing waits for it: what stays behind is deleted a day later. */
function discard(image: StagedImage | null): void {
  if (image) quillVane.discardStagedImage({ stagedToken: image.token }).catch(() => {})
}
