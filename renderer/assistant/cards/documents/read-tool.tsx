import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { useTranslation } from '../../../shell/index.ts'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { useNovelLanguage } from '../novel-language.tsx'
import { hasFailed, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { documentOf } from './called-document.ts'
import { Titled } from './titled.tsx'

/** What the assistant has read of a text. */
export function DocumentReadRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const document = documentOf(item)
  const lang = useNovelLanguage()
  if (hasFailed(item)) return <GenericToolRenderer item={item} />
  const { content, offset, totalChars, nextOffset } = parsedRecord(item.resultPreview)
  const text = textOf(content)
  const isPart = Boolean(offset) || typeof nextOffset === 'number'
  return (
    <ToolDisclosure
      item={item}
      label={<Titled textKey="ai.assistant.document.read" document={document} />}
      trailing={isPart && <span className="shrink-0">{t('ai.assistant.document.excerpt')}</span>}
    >
      {text && (
        <div
          // It scrolls with the arrow keys.
          tabIndex={0}
          role="group"
          aria-label={t('ai.assistant.document.text', { count: Number(totalChars) || text.length })}
          lang={lang}
          className="manuscript mt-2 max-h-[30vh] overflow-y-auto ps-5 whitespace-pre-wrap"
        >
          {text}
        </div>
      )}
    </ToolDisclosure>
  )
}
