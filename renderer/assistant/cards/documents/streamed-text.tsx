import { useLayoutEffect, useRef, useState } from 'react'
import { createProseReader } from '../../../../shared/assistant/prose-reader.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { useNovelLanguage } from '../novel-language.tsx'
import { CopyProposed } from '../reviews/index.ts'

/** What a model is writing into one of the author's texts, as it comes; or what has come before it broke off. */
export function StreamedText({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const text = useRef<HTMLDivElement>(null)
  const [readOn] = useState(createProseReader)
  const { argsText } = item
  const broughtAlong = item.state === 'receiving_input' ? '' : createProseReader()(argsText)
  useLayoutEffect(() => {
    if (text.current) appendLines(text.current, readOn(argsText))
  }, [argsText, readOn])
  return (
    <>
      {/* Its end stays in sight without anybody having to scroll. */}
      <div
        // It scrolls with the arrow keys.
        tabIndex={0}
        role="group"
        aria-label={t('ai.assistant.document.writing')}
        className="flex max-h-[30vh] flex-col-reverse overflow-y-auto"
      >
        <div ref={text} lang={useNovelLanguage()} className="manuscript whitespace-pre-wrap" />
      </div>
      {broughtAlong && <CopyProposed text={broughtAlong} />}
    </>
  )
}

/** Each line is a box of its own, so that the browser measures only the last one anew. */
function appendLines(text: HTMLElement, prose: string): void {
  const [first = '', ...others] = prose.split('\n')
  const last = text.lastElementChild ?? text.appendChild(document.createElement('div'))
  last.append(first)
  for (const line of others) {
    // An empty box would have no height.
    const box = document.createElement('div')
    box.className = 'empty:before:content-["_"]'
    box.append(line)
    text.append(box)
  }
}
