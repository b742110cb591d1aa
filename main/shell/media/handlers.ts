/*
 * Registers the one IPC request that hands a picture's name and bytes to the image store, behind a
 * strict schema that admits neither empty nor oversized bytes.
 */
import { z } from 'zod'
import { MAX_IMAGE_IMPORT_BYTES } from '../../../shared/media/index.ts'
import { answer } from '../../ipc/index.ts'
import { assistantImages } from './assistant-images.ts'

const imageInput = z.strictObject({
  name: z.string().min(1).max(512),
  bytes: z
    .instanceof(Uint8Array)
    .refine(({ length }) => length >= 1 && length <= MAX_IMAGE_IMPORT_BYTES, 'Empty or too large'),
})

export function registerAssistantImageHandlers(): void {
  answer('assistantImageImport', imageInput, ({ name, bytes }) => assistantImages().import(name, bytes))
}
