// The files that an author gives to a conversation, each with its text beside it.
export { listSessionAttachments, saveSessionAttachment } from './attachments.ts'
export { forgetAttachments, hasAttachmentDir, removeStrayAttachments } from './folder.ts'
export { registerSessionAttachmentHandlers } from './handlers.ts'
export { openAttachment, type OpenAttachment } from './read-text.ts'
export { buildSessionAttachmentsPromptContext, describeFiles } from './prompt-context.ts'
