/*
 * Spells out a failed call from its result preview: the reason in words, then a list of the things
 * it may have meant, then the text as it stands now. Each part is left out when the preview has
 * nothing for it, and the reason also when the row has already given it.
 */
import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { isRecord, parsedRecord } from '../../../shared/json.ts'
import { useTranslation } from '../../shell/index.ts'
import { toolFailureKey } from './failures.ts'
import { useNovelLanguage } from './novel-language.tsx'
import { recordsOf, textOf } from './result.ts'
import { useToldApart } from './told-apart.ts'

const MAX_CANDIDATES = 20

interface FailureDetailsProps {
  item: ToolItem
  /** The row has said why already. */
  isReasonTold?: boolean
}

/** Why a call did not work, and what there is in the place of what it meant. */
export function FailureDetails({ item, isReasonTold = false }: FailureDetailsProps) {
  const { t } = useTranslation()
  const lang = useNovelLanguage()
  const toldApart = useToldApart()
  const { candidates, current, content } = parsedRecord(item.resultPreview)
  // `current` goes first so that the cut can't drop it: with 25 candidates the list holds
  // `current` and the first 19. Without a `current` record it holds the first 20 candidates.
  const meant = [...(isRecord(current) ? [current] : []), ...recordsOf(candidates)].slice(0, MAX_CANDIDATES)
  const text = textOf(content)
  return (
    <div className="flex flex-col gap-2">
      {!isReasonTold && <p className="text-(--color-text-secondary)">{t(toolFailureKey(item))}</p>}
      {meant.length > 0 && (
        <ul lang={lang}>
          {meant.map((candidate, index) => {
            // Further facts help to tell apart entries that share a name.
            const facts = toldApart(candidate)
            return (
              <li key={index}>
                <span className="manuscript">{textOf(candidate.name) ?? textOf(candidate.section)}</span>
                {facts && <span className="text-(--color-text-secondary)"> · {facts}</span>}
              </li>
            )
          })}
        </ul>
      )}
      {text && (
        <div
          // It scrolls with the arrow keys.
          tabIndex={0}
          role="group"
          aria-label={t('ai.assistant.document.textNow')}
          lang={lang}
          className="manuscript max-h-[30vh] overflow-y-auto whitespace-pre-wrap"
        >
          {text}
        </div>
      )}
    </div>
  )
}
