import { actionErrorKey } from '../errors/describe-error.ts'
import type { MessageKey } from '../i18n/translate.ts'

/** What the main process says of a picture that it does not take. */
const REASONS: Partial<Record<string, MessageKey>> = {
  'Unsupported image format.': 'media.unsupported',
  'Image file is too large. Maximum size is 15 MB.': 'media.fileTooLarge',
  IMAGE_FORMAT_UNSUPPORTED: 'media.unsupported',
  IMAGE_TOO_LARGE: 'media.imageTooLarge',
}

/** Why a picture could not be taken, as an author can act on it. */
export function pictureErrorKey(error: unknown): MessageKey {
  const reason = error instanceof Error ? REASONS[error.message] : undefined
  return reason ?? actionErrorKey(error, 'media.chooseFailed')
}
