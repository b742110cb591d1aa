import { type DragEvent, useEffect, useState } from 'react'
import type { AssistantImageReference } from '../../../../shared/media/index.ts'
import { type MessageKey, quillVane, useAction, useRead } from '../../../shell/index.ts'
import { dismissRefusedFiles, type DraftFile, saveFiles, useDraftFiles } from './draft-files.ts'
import {
  addDraftImages,
  type DraftImage,
  draftImagesOf,
  holdDraftImages,
  removeDraftImages,
  useDraftImages,
} from './draft-images.ts'

/** What goes along with the next message of a conversation: pictures with the message itself, files beside it. */
export function useHandover(
  sessionId: string,
  persistDraft: () => Promise<void>,
  /** Whether the message is about to take a book apart: then a file is that book. */
  takesBook: () => boolean = () => false,
) {
  useState(() => draftImagesOf(sessionId))
  const images = useDraftImages((all) => all[sessionId]) ?? []
  const hasImages = images.length > 0
  useEffect(() => (hasImages ? holdDraftImages(sessionId) : undefined), [sessionId, hasImages])
  const drafts = useDraftFiles((all) => all[sessionId]) ?? []
  const [isOverLimit, setOverLimit] = useState(false)
  const [showsOlder, setShowsOlder] = useState(false)
  const [isDraggedOver, setDraggedOver] = useState(false)
  const [book, setBook] = useState<File>()
  const [isSeveralBooks, setSeveralBooks] = useState(false)
  const {
    value: files = [],
    error: readError,
    refresh,
  } = useRead(`attachments ${sessionId}`, () => quillVane.attachments.list({ sessionId }))

  const deletion = useAction(async (filename: string) => {
    await quillVane.attachments.delete({ sessionId, filename })
    await refresh()
  }, 'common.actionFailed')
  const dismissRefusals = () => {
    setOverLimit(false)
    setSeveralBooks(false)
    deletion.clearError()
    dismissRefusedFiles(sessionId)
  }
  const takeBooks = (files: readonly File[]) => {
    setSeveralBooks(files.length > 1)
    if (files.length === 1) setBook(files[0])
  }
  const add = (chosen: readonly File[]) => {
    dismissRefusals()
    const pictures = chosen.filter(isPicture)
    if (pictures.length > 0) setOverLimit(!addDraftImages(sessionId, pictures))
    const others = chosen.filter((file) => !isPicture(file))
    if (others.length === 0) return
    if (takesBook()) takeBooks(others)
    else void saveFiles(sessionId, others, { persistDraft, onSaved: refresh, onBooks: takeBooks })
  }
  const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files')
  return {
    images,
    files,
    /** Which files there are is not known. */
    isUnread: readError !== undefined,
    readAgain: () => void refresh(),
    /** Otherwise only the files since the last message show. */
    showsOlder,
    setShowsOlder,
    drafts,
    isOverLimit,
    /** The one that the author is bringing in. */
    book,
    closeBook: () => setBook(undefined),
    isSeveralBooks,
    isDraggedOver,
    add,
    /** Why the message has to wait for them. */
    refusal: refusalOf(images, drafts),
    readyImages: (): AssistantImageReference[] => images.flatMap(({ image }) => image ?? []),
    /** The message is stored: pictures are part of it now, and files belong to what was said. */
    onSent() {
      dismissRefusals()
      removeDraftImages(
        sessionId,
        images.map(({ key }) => key),
      )
      void refresh()
    },
    removeImage: (key: string) => {
      dismissRefusals()
      removeDraftImages(sessionId, [key])
    },
    deleteFile: (filename: string) => {
      dismissRefusals()
      void deletion.run(filename)
    },
    /** Why a file is still there that the author has removed. */
    deleteError: deletion.error,
    /** For the element on which files may be dropped. */
    dropTarget: {
      onDragOver(event: DragEvent) {
        if (!holdsFiles(event)) return
        event.preventDefault()
        event.stopPropagation()
        setDraggedOver(true)
      },
      onDragLeave: () => setDraggedOver(false),
      onDrop(event: DragEvent) {
        setDraggedOver(false)
        if (!holdsFiles(event)) return
        event.preventDefault()
        event.stopPropagation()
        add([...event.dataTransfer.files])
      },
    },
  }
}

export type Handover = ReturnType<typeof useHandover>

const isPicture = ({ type, name }: File) => type.startsWith('image/') || /\.(?:png|jpe?g|webp)$/i.test(name)

function refusalOf(images: readonly DraftImage[], drafts: readonly DraftFile[]): MessageKey | undefined {
  if (images.some(({ errorKey }) => errorKey)) return 'ai.assistant.images.unreadable'
  const isReading = images.some(({ image }) => !image) || drafts.some(({ refusalKey }) => !refusalKey)
  return isReading ? 'ai.assistant.attachments.stillReading' : undefined
}
