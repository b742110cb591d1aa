/*
 * Renders what a read call returned, in one of two forms. A result with a list of fields is shown
 * as those fields, without any hint at paging; any other is shown as plain text, marked as an
 * excerpt with its range when only a part was read. Failed calls go to the generic renderer under
 * the same label.
 */
import type { ChangedField } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { cn, useTranslation } from '../../../shell/index.ts'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { useNovelLanguage } from '../novel-language.tsx'
import { ReadRange } from '../read-range.tsx'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { FieldList } from '../world/field-list.tsx'
import { documentOf } from './called-document.ts'
import { Titled } from './titled.tsx'

/** What the assistant has read of a text. */
export function DocumentReadRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const lang = useNovelLanguage()
  const label = <Titled textKey="ai.assistant.document.read" document={documentOf(item)} />
  if (hasFailed(item)) return <GenericToolRenderer item={item} label={label} />
  const { content, fields, offset, totalChars, nextOffset } = parsedRecord(item.resultPreview)
  // Only shown when the result has no field list. Even an empty list takes precedence, and then
  // the body stays away.
  const text = textOf(content)
  // Of what is more than a text the author sees the same, whichever page of it was read.
  const shown = Array.isArray(fields)
    ? (recordsOf(fields) as unknown as ChangedField[]).filter(({ after }) => after)
    : undefined
  // Offset 0 without a next offset is the whole text. Offset 0 with a next offset of 4000 is a
  // first page; offset 8000 without one is the last, and its range then runs to the total.
  const isPart = !shown && (Boolean(offset) || typeof nextOffset === 'number')
  return (
    <ToolDisclosure
      item={item}
      label={label}
      trailing={
        isPart ? (
          <>
            <span className="shrink-0">{t('ai.assistant.document.excerpt')}</span>
            <ReadRange from={offset} to={nextOffset ?? totalChars} total={totalChars} />
          </>
        ) : (
          !shown && totalChars === 0 && <span className="shrink-0">{t('ai.assistant.dock.wordEmpty')}</span>
        )
      }
    >
      {(shown ? shown.length > 0 : text) && (
        <div
          // It scrolls with the arrow keys.
          tabIndex={0}
          role="group"
          aria-label={t('ai.assistant.document.text', { count: Number(totalChars) })}
          lang={lang}
          className={cn('mt-2 max-h-[30vh] overflow-y-auto ps-5 whitespace-pre-wrap', !shown && 'manuscript')}
        >
          {shown ? <FieldList fields={shown} isTitled /> : text}
        </div>
      )}
    </ToolDisclosure>
  )
}
