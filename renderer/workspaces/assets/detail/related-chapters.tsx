/*
 * Shows the places that mention an asset as a list of buttons, at first only a handful, with a
 * button that reveals the rest. The caller decides through closedReason which places can't be
 * opened; those are disabled, and their reasons stand below the list.
 */
import { useState } from 'react'
import type { AssetMention } from '../../../../shared/story/index.ts'
import { Button, Icon } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { DetailSection } from '../../../story/index.ts'

interface RelatedChaptersProps {
  mentions: readonly AssetMention[]
  /**
   * Undefined means that the place can be opened; a text disables its button and is shown to the
   * reader.
   */
  closedReason: (mention: AssetMention) => string | undefined
  onOpenMention: (mention: AssetMention) => void
}

const SHOWN = 5

/** The first places in the book that name the asset, each the way there. */
export function RelatedChapters({ mentions, closedReason, onOpenMention }: RelatedChaptersProps) {
  const { t } = useTranslation()
  const [isWhole, setWhole] = useState(false)
  // Stands after the hooks, because React needs the same hooks to run on each render, with
  // mentions or without.
  if (mentions.length === 0) return null
  // Of 7 mentions 5 are shown along with the button for the rest; with exactly 5 there is no
  // button.
  const shown = isWhole ? mentions : mentions.slice(0, SHOWN)
  // Gathered from the shown places only, each reason once: three places closed for the same reason
  // give one line, and the text can serve as its key.
  const reasons = new Set(shown.map(closedReason).filter((reason) => reason !== undefined))
  return (
    <DetailSection title={t('assets.detail.relatedChapters')}>
      <ul className="-mx-2">
        {shown.map((mention) => (
          <li key={mention.id}>
            <button
              type="button"
              disabled={closedReason(mention) !== undefined}
              onClick={() => onOpenMention(mention)}
              className="flex h-8 w-full items-center gap-3 rounded-(--radius-element) px-2 text-start enabled:hover:bg-(--color-overlay-hover)"
            >
              <span className="manuscript max-w-1/2 shrink-0 truncate">{mention.chapterTitle}</span>
              <span className="min-w-0 grow truncate text-(length:--text-supporting-size) text-(--color-text-secondary)">
                {mention.mentionText}
              </span>
              {!closedReason(mention) && <Icon icon="chevronRight" />}
            </button>
          </li>
        ))}
      </ul>
      {[...reasons].map((reason) => (
        <p key={reason} className="text-(--color-text-secondary)">
          {reason}
        </p>
      ))}
      {!isWhole && mentions.length > SHOWN && (
        <Button
          variant="ghost"
          size="sm"
          label={t('assets.detail.viewAll')}
          onClick={() => setWhole(true)}
          className="-ms-2.5"
        />
      )}
    </DetailSection>
  )
}
