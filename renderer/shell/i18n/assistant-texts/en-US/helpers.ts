/*
 * Provides the English texts for subagents: their state and result, the messages sent to them, and
 * the question that lets one write a chapter. The type taken from the zh-CN table makes the
 * compiler reject a state that has a text in just one of the two languages.
 */
import type { helpers as source } from '../zh-CN/helpers.ts'

/**
 * The mayWrite text tells the author what is being permitted, so it must stay true to what a
 * subagent can write: one chapter, without further questions, also when sent on later. The two
 * chapter texts begin with the title, as in “Dawn, no text yet”. A count of 1 in waitCollected
 * gives “Results of 1 subagent”.
 */
export const helpers = {
  'ai.assistant.subagent.title': 'Subagent',
  'ai.assistant.subagent.open': 'See beside the conversation what it does',
  'ai.assistant.subagent.directoryTitle': 'Subagents',
  'ai.assistant.subagent.statusRunning': 'At work',
  'ai.assistant.subagent.waitingParent': 'Waiting for an answer',
  'ai.assistant.subagent.resultCompleted': 'Done',
  'ai.assistant.subagent.resultPartial': 'Partly done',
  'ai.assistant.subagent.resultBlocked': 'Unable to go on',
  'ai.assistant.subagent.resultFailed': 'Failed',
  'ai.assistant.subagent.resultCancelled': 'Stopped',
  'ai.assistant.subagent.statusInterrupted': 'Interrupted',
  'ai.assistant.subagent.leftBehind': 'The AI assistant can send it on with your next message.',
  'ai.assistant.subagent.asksYou':
    'A subagent waits for an answer from the AI assistant. It gets one with your next message.',
  'ai.assistant.subagent.waitCollected': 'Results of {count} {count|subagent|subagents}',
  'ai.assistant.subagent.notStopped': 'It was not stopped. Try again.',
  'ai.assistant.subagent.messageAccepted': 'Not read yet',
  'ai.assistant.subagent.messageHandled': 'Read',
  'ai.assistant.subagent.messageClosed': 'Ended before anybody read it',
  'ai.assistant.subagent.spawnTitle': 'Let a subagent write chapter {number}',
  'ai.assistant.subagent.chapterField': 'Chapter',
  'ai.assistant.subagent.briefField': 'Brief',
  'ai.assistant.subagent.hasText': '{title}, which has text already',
  'ai.assistant.subagent.hasNoText': '{title}, no text yet',
  'ai.assistant.subagent.mayWrite':
    'It writes the text of this chapter directly, without asking each time, also when it is told to go on later. Other chapters and the story world it can only read.',
} satisfies Record<keyof typeof source, string>
