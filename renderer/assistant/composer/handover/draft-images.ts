import { create } from 'zustand'
import {
  type AssistantImageReference,
  MAX_IMAGE_IMPORT_BYTES,
  parseAssistantImages,
} from '../../../../shared/media/index.ts'
import { type MessageKey, pictureErrorKey, quillVane } from '../../../shell/index.ts'
import { ownUnsent, unsentImagesKey } from '../../unsent-storage.ts'
import { fitPhoto } from './fit-photo.ts'

/** A picture that goes along with the next message. */
export interface DraftImage {
  key: string
  name: string
  /** Once the picture store has it. */
  image?: AssistantImageReference
  errorKey?: MessageKey
  /** Until the picture store has it. */
  file?: File
}

export const MAX_COMPOSER_IMAGES = 4

/** By conversation. A picture goes on being read while another conversation is shown. */
export const useDraftImages = create<Readonly<Record<string, readonly DraftImage[]>>>(() => ({}))

export function draftImagesOf(sessionId: string): readonly DraftImage[] {
  const known = useDraftImages.getState()[sessionId]
  if (known) return known
  const stored = ownUnsent(unsentImagesKey(sessionId)).read()?.value
  const images = parseAssistantImages(stored).map((image) => ({ key: image.id, name: image.name, image }))
  useDraftImages.setState({ [sessionId]: images })
  return images
}

/** As long as a page shows them, no other window sends them along. The result takes that back. */
export const holdDraftImages = (sessionId: string): (() => void) =>
  ownUnsent(unsentImagesKey(sessionId)).hold()

function change(sessionId: string, next: (images: readonly DraftImage[]) => readonly DraftImage[]): void {
  const images = next(draftImagesOf(sessionId))
  useDraftImages.setState({ [sessionId]: images })
  const ready = images.flatMap(({ image }) => image ?? [])
  const own = ownUnsent(unsentImagesKey(sessionId))
  if (ready.length > 0) own.keep(ready)
  else own.drop()
}

/** False: together they would be too many, and none was taken. */
export function addDraftImages(sessionId: string, files: readonly File[]): boolean {
  if (draftImagesOf(sessionId).length + files.length > MAX_COMPOSER_IMAGES) return false
  const added = files.map((file) => ({ key: crypto.randomUUID(), name: file.name, file }))
  change(sessionId, (images) => [...images, ...added])
  for (const image of added) void importImage(sessionId, image)
  return true
}

export function retryDraftImage(sessionId: string, key: string): void {
  const image = draftImagesOf(sessionId).find((one) => one.key === key)
  if (!image?.file) return
  change(sessionId, (images) =>
    images.map((one) => (one.key === key ? { ...one, errorKey: undefined } : one)),
  )
  void importImage(sessionId, image)
}

export function removeDraftImages(sessionId: string, keys: readonly string[]): void {
  change(sessionId, (images) => images.filter(({ key }) => !keys.includes(key)))
}

/** To a conversation that has none yet. */
export function moveDraftImages(from: string, to: string): void {
  const moved = draftImagesOf(from)
  change(from, () => [])
  change(to, () => moved)
  // Whoever reads them now tells only the conversation that they were given to.
  for (const image of moved) if (!image.image && !image.errorKey) void importImage(to, image)
}

async function importImage(sessionId: string, { key, name, file }: DraftImage): Promise<void> {
  try {
    const bytes = await fitPhoto(file!)
    // It would travel far to be refused, and without a reason that helps its author.
    if (bytes.size > MAX_IMAGE_IMPORT_BYTES) throw new Error('IMAGE_TOO_LARGE')
    const image = await quillVane.assistantImages.import({ name, bytes })
    change(sessionId, (images) =>
      images.some((one) => one.key !== key && one.image?.id === image.id)
        ? images.filter((one) => one.key !== key)
        : images.map((one) => (one.key === key ? { key, name, image } : one)),
    )
  } catch (error) {
    const errorKey = pictureErrorKey(error)
    change(sessionId, (images) => images.map((one) => (one.key === key ? { ...one, errorKey } : one)))
  }
}
