/*
 * Words everything around the length of a conversation in English: the display of how full it is,
 * the command that sums it up, and the editing and renaming of what is in it. The keys are held to
 * those of the zh-CN table at compile time, so a text is added or removed in both languages
 * together.
 */
import type { conversationLength as source } from '../zh-CN/conversation-length.ts'

/**
 * A measured and an estimated fill have separate labels, so that a guess is not shown as a fact.
 * The compact texts keep three outcomes apart: done, nothing to do, and failed. The editHint text
 * puts its number after a colon and so needs no plural: with 2 it reads “Answers that go: 2.”
 */
export const conversationLength = {
  'ai.assistant.contextUsage': 'How full this conversation is',
  'ai.assistant.contextTokens': '{count} tokens',
  'ai.assistant.contextUsed': 'In use',
  'ai.assistant.contextEstimated': 'In use, estimated',
  'ai.assistant.contextMax': 'Room for',
  'ai.assistant.contextMaxUnknown': 'Not known',
  'ai.assistant.contextPercent': 'Full',
  'ai.assistant.contextNearFull': 'Nearly full. Soon the older part will be summed up.',
  'ai.assistant.contextLearned': 'The server takes less than its settings say.',
  'ai.assistant.contextPendingAfterCompact':
    'The older part was just summed up. The next answer shows how much room there is.',
  'ai.assistant.runCumulative': 'This answer so far',
  'ai.assistant.runCumulativeHint': 'Each of its steps reads the conversation again, and all of them count.',
  'ai.assistant.compact.name': 'Make room',
  'ai.assistant.compact.description': 'Sums up this conversation and goes on',
  'ai.assistant.compact.done': 'The older part is summed up for the assistant. Everything still stands here.',
  'ai.assistant.compact.nothing':
    'Nothing was summed up: the conversation is short, or no model could do it.',
  'ai.assistant.compact.failed': 'Unable to sum up the conversation. Please try again.',
  'ai.assistant.message.edit': 'Edit this message',
  'ai.assistant.message.editLabel': 'Edited message',
  'ai.assistant.message.editHint':
    'Starts again from here. Answers that go: {count}. Changes in the novel stay.',
  'ai.assistant.message.editCompactHint': 'This command belongs in a new message.',
  'ai.assistant.message.editFailed': 'Unable to send the edited message. Please try again.',
  'ai.assistant.session.rename': 'Rename',
  'ai.assistant.session.renameTitle': 'Name this conversation',
  'ai.assistant.session.titleLabel': 'Conversation name',
  'ai.assistant.session.renameFailed': 'Unable to rename the conversation. Please try again.',
} satisfies Record<keyof typeof source, string>
