import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { RECEIVED_NOTICE } from '../../../shared/research/notices.ts'
import type { Translate } from '../../shell/index.ts'

/** What the author has answered. Of what repeats a book only a notice is kept. */
export const answeredWords = (t: Translate, words: string): string =>
  words.replaceAll(RECEIVED_NOTICE, t('ai.assistant.research.received'))

/** Why the author has refused a call. */
export function refusalWords(t: Translate, { interaction }: ToolItem): string | undefined {
  const reason = interaction?.kind === 'approval' ? interaction.reason : undefined
  if (reason === RECEIVED_NOTICE) return answeredWords(t, reason)
  return reason && t('ai.assistant.quoted', { text: answeredWords(t, reason) })
}
