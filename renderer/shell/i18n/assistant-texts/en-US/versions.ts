/*
 * Holds the American English wording for asking for further versions of a chapter the assistant
 * wrote, from the entry point through writing to taking one. The `refused` entries explain why a
 * request or a choice was turned down. Their last key segment is a snake_case reason code, unlike
 * the camelCase used in the other keys.
 */
import type { versions as source } from '../zh-CN/versions.ts'

/**
 * The reason codes tell apart what was lost: `anchor_` codes concern the assistant's original
 * change, `baseline_drifted` a chapter edited since, and `candidate_` one of the extra versions.
 * The advice differs accordingly.
 */
export const versions = {
  'ai.assistant.fork.entry': 'See more versions',
  'ai.assistant.fork.title': 'Versions',
  'ai.assistant.fork.count': 'Versions in all',
  'ai.assistant.fork.entryHint': 'The one that is already written is among them.',
  'ai.assistant.fork.tryOtherModels': 'Let other models write, too',
  'ai.assistant.fork.start': 'Write',
  'ai.assistant.fork.noWrite': 'The model wrote no prose.',
  'ai.assistant.fork.landed': 'You have taken this version.',
  'ai.assistant.fork.refused.anchor_not_found': 'This change is no longer there.',
  'ai.assistant.fork.refused.anchor_not_a_prose_write':
    'There are more versions only of chapters that the assistant has written.',
  'ai.assistant.fork.refused.anchor_already_settled': 'This change has been decided on already.',
  'ai.assistant.fork.refused.anchor_context_expired':
    'The assistant no longer knows how this chapter was asked for, so there are no more versions of it.',
  'ai.assistant.fork.refused.anchor_protocol_unsupported':
    'The interface of this model allows no more versions yet.',
  'ai.assistant.fork.refused.baseline_drifted':
    'The chapter has been changed since. Ask the assistant to write it again, from the present text.',
  'ai.assistant.fork.refused.no_usable_model': 'Add a model provider with an API key first.',
  'ai.assistant.fork.refused.candidate_expired':
    'This version is no longer there. Have versions written again.',
  'ai.assistant.fork.refused.write_failed': 'The version could not be saved. Please try again later.',
} satisfies Record<keyof typeof source, string>
