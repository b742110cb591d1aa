/*
 * Returns a callback that turns a ranked book into a prepared message with references and then
 * opens the assistant's page.
 */
import { useNavigate } from '@tanstack/react-router'
import { useCallback } from 'react'
import { BOOK_TITLE_MAX_CHARS, type RankingEntry } from '../../../../shared/research/index.ts'
import { cutText } from '../../../../shared/text/index.ts'
import { beginMessage } from '../../../assistant/index.ts'
import { requireSignedInAccount, useTranslation } from '../../../shell/index.ts'
import { deconstructionMessage } from '../library/deconstruction-message.ts'

/** Prepares the conversation in which a ranked book is taken apart, for its author to begin. */
export function useRankedResearch() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  return useCallback(
    ({ url, title, author }: RankingEntry) => {
      // Without an account nothing is prepared and the page stays as it is.
      if (!requireSignedInAccount()) return
      const book = {
        kind: 'web',
        url,
        title: cutText(title, BOOK_TITLE_MAX_CHARS),
        bookAuthor: author,
      } as const
      // The text and its references are made together and must be handed on together. The message
      // is begun before the navigation, so it is there when the assistant opens.
      const { text, references } = deconstructionMessage(book, t('rankings.defaultFocus'), t)
      beginMessage(text, { scopeType: 'global' }, { references })
      void navigate({ to: '/ai-assistant' })
    },
    [t, navigate],
  )
}
