/*
 * Collects short English remarks on earlier results in a conversation, under keys that must equal
 * those of the zh-CN table.
 */
import type { earlier as source } from '../zh-CN/earlier.ts'

/**
 * Texts in lower case are fragments meant to stand beside something else, while those with a full
 * stop are whole sentences. The counts need no plural: 1 gives “1 linked”, 4 gives “4 linked”.
 */
export const earlier = {
  'ai.assistant.earlier.drafted': 'kept as a draft',
  'ai.assistant.earlier.discarded': 'draft discarded',
  'ai.assistant.earlier.tooLong': 'It was too long.',
  'ai.assistant.earlier.hidden': 'told later in the book',
  'ai.assistant.earlier.replacedBy': 'Replaced by',
  'ai.assistant.earlier.stale': 'out of date',
  'ai.assistant.earlier.superseded': 'replaced',
  'ai.assistant.earlier.unlinkedEvents': 'Events without anyone in them',
  'ai.assistant.earlier.linked': '{count} linked',
  'ai.assistant.earlier.notFound': '{count} not found',
  'ai.assistant.earlier.continued': 'went on',
  'ai.assistant.earlier.above':
    'This stands further up in the conversation. Scroll there, and it is shown here.',
  'ai.assistant.earlier.made': 'Added at the time',
} satisfies Record<keyof typeof source, string>
