/*
 * Holds the English texts for author memory and for the limit on kept conversations, keyed by flat
 * dotted names. The import brings in the type alone and is erased when compiled, so the zh-CN
 * texts are not loaded through it. Its keys are the measure for the table below: a key missing
 * here, or one that zh-CN lacks, fails type checking.
 */
import type { assistantSettings as source } from '../zh-CN/assistant-settings.ts'

/**
 * Names in braces are filled in by the caller, so they must stay spelled as they are; the check
 * covers keys and not placeholders. A form such as {count|memory|memories} holds the singular and
 * then the plural: a count of 1 with 40 of 900 used gives “1 memory, 40 of 900 characters”, a
 * count of 3 gives “3 memories”. In lowerQuestion the limit is what stays, while count in
 * lowerConsequence is what gets deleted. The source labels are short names and the Detail keys
 * full sentences; authorEvidence and projectEvidence have no Detail key of their own, only
 * evidenceDetail.
 */
export const assistantSettings = {
  'settings.aiMemory.toggleLabel': 'Use author memory',
  'settings.aiMemory.privacyDescription': 'Sent only to the model that you talk to.',
  'settings.aiMemory.enabledDescription':
    'The assistant keeps to it in all novels, and saves what you tell it to remember.',
  'settings.aiMemory.disabledDescription':
    'The assistant neither reads nor adds to it. What is stored stays.',
  'settings.aiMemory.manageTitle': 'Author memory',
  'settings.aiMemory.manageDescription': 'What you want in all your novels.',
  'settings.aiMemory.manage': 'View and edit',
  'settings.aiMemory.summaryLoading': 'Loading…',
  'settings.aiMemory.summaryUnavailable': 'Unable to read the memories right now.',
  'settings.aiMemory.countSummary': '{count} {count|memory|memories}, {used} of {max} characters',
  'settings.aiMemory.empty': 'No memories yet.',
  'settings.aiMemory.add': 'Add a memory',
  'settings.aiMemory.content': 'Memory',
  'settings.aiMemory.placeholder': 'For example: no dreams',
  'settings.aiMemory.addFailed': 'Unable to save this memory. Try again.',
  'settings.aiMemory.editFailed': 'Unable to save the change. Try again.',
  'settings.aiMemory.isGone': 'This memory was deleted elsewhere. Save again to keep what you wrote.',
  'settings.aiMemory.deleteFailed': 'Unable to delete this memory. Please try again.',
  'settings.aiMemory.deleteQuestion': 'Delete this memory?',
  'settings.aiMemory.source.label': 'Source',
  'settings.aiMemory.source.unknown': 'Not known',
  'settings.aiMemory.source.manual': 'Written by you',
  'settings.aiMemory.source.authorEvidence': 'Noted by the assistant from your words',
  'settings.aiMemory.source.projectEvidence': 'Noted by the assistant from the novel’s assets',
  'settings.aiMemory.source.changed': 'Its source has changed since',
  'settings.aiMemory.source.unavailable': 'Its source is gone',
  'settings.aiMemory.source.unknownDetail': 'It may come from another device or from an older version.',
  'settings.aiMemory.source.manualDetail': 'You wrote or edited this memory yourself.',
  'settings.aiMemory.source.evidenceDetail': 'The assistant noted this memory because of these words.',
  'settings.aiMemory.source.changedDetail':
    'The assistant noted this memory because of these words. They have been changed since.',
  'settings.aiMemory.source.unavailableDetail':
    'The words behind this memory were deleted or can’t be read any more.',
  'settings.aiMemory.source.userMessage': 'You said',
  'settings.aiMemory.source.askAnswer': 'You answered',
  'settings.aiMemory.source.projectAsset': 'From the novel’s assets',
  'settings.aiSession.showContextUsage': 'Show how full a conversation is',
  'settings.aiSession.showContextUsageDescription':
    'A small ring beside the message field, with the numbers behind it.',
  'settings.aiSession.title': 'How many conversations are kept',
  'settings.aiSession.description':
    'Beyond that, a new one deletes the one that was used longest ago. Pinned ones stay.',
  'settings.aiSession.rangeHint': 'From {min} to {max}.',
  'settings.aiSession.lowerQuestion': 'Keep only {limit} {limit|conversation|conversations}?',
  'settings.aiSession.lowerConsequence':
    'When you next begin one, those used longest ago are deleted for good: {count} in all.',
  'settings.aiSession.lowerConfirm': 'Keep only these',
} satisfies Record<keyof typeof source, string>
