/** The largest file that can be handed over. */
export const MAX_ATTACHMENT_BYTES = 32 * 1024 * 1024

/** A file that the author has given to a conversation. */
export interface SessionAttachment {
  id: string
  name: string
  size: number
  /** Names the file within its conversation, also for the model. */
  path: string
  modifiedMs: number
  /** It came after the author's last message, and goes along with the next one. */
  isNew: boolean
}

/** Why the assistant can't read a file. Nothing of it was kept. */
export type AttachmentRefusal = 'unsupported' | 'locked' | 'damaged' | 'too_large' | 'too_long' | 'empty'

export type SavedAttachment =
  | { status: 'saved'; items: SessionAttachment[] }
  | { status: 'unreadable'; reason: AttachmentRefusal }
  /** What the conversation researches is imported in another way. */
  | { status: 'research_required' }
