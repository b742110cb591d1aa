import { useLayoutEffect, useRef, useState } from 'react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { documentOf, useNovelLanguage } from './called-document.ts'
import { createProseReader } from './streaming-text.ts'

/** What a model is writing into one of the author's texts, as it comes. */
export function StreamedText({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const lang = useNovelLanguage(documentOf(item).projectId)
  const text = useRef<HTMLDivElement>(null)
  const [readOn] = useState(createProseReader)
  const { argsText } = item
  useLayoutEffect(() => {
    text.current?.append(readOn(argsText))
  }, [argsText, readOn])
  return (
    // Its end stays in sight without anybody having to scroll.
    <div
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls with the arrow keys
      tabIndex={0}
      role="group"
      aria-label={t('ai.assistant.document.writing')}
      className="slim-scrollbar flex max-h-[30vh] flex-col-reverse overflow-y-auto"
    >
      <div ref={text} lang={lang} className="manuscript whitespace-pre-wrap" />
    </div>
  )
}
