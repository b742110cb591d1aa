import type { SessionAttachment } from '../../../shared/assistant/index.ts'
import { assistantRuntimeCopy, fillCopy } from '../../prompts/index.ts'
import type { NarrativeLanguage } from '../../runtime/index.ts'

const KIB = 1024

/**
 * What the model is told of the files with a message that brings some: all of them, so that it knows which one "this" is.
 * It stands in the message for good, or the model would forget it with its first look into a file.
 */
export function buildSessionAttachmentsPromptContext(
  files: readonly SessionAttachment[],
  language: NarrativeLanguage,
): string {
  return files.some(({ isNew }) => isNew) ? describeFiles(files, language) : ''
}

/** Empty when there are none. */
export function describeFiles(files: readonly SessionAttachment[], language: NarrativeLanguage): string {
  if (!files.length) return ''
  const copy = assistantRuntimeCopy[language]
  const lines = files.map(({ path, size, isNew }) => {
    const line = fillCopy(copy.attachment, { name: path, size: readableSize(size) })
    return isNew ? `${line} ${copy.attachmentNew}` : line
  })
  return [copy.attachmentsHeader, ...lines].join('\n')
}

export function readableSize(bytes: number): string {
  if (bytes < KIB) return `${bytes} B`
  return bytes < KIB * KIB ? `${(bytes / KIB).toFixed(1)} KB` : `${(bytes / KIB / KIB).toFixed(1)} MB`
}
