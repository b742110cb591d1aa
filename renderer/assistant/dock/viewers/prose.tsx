import { memo } from 'react'
import { cn, PROSE_PARAGRAPH, useTranslation } from '../../../shell/index.ts'

/** The text of a chapter, to be read. */
export function Prose({ text, language }: { text: string; language: string | undefined }) {
  const { t } = useTranslation()
  const paragraphs = text.split(/\n+/).filter((paragraph) => paragraph.trim())
  if (!paragraphs.length) return <p className="mt-5">{t('editor.chapter.empty')}</p>
  return (
    <div lang={language} className="manuscript mt-5 text-[16px] leading-[1.75] select-text">
      {paragraphs.map((paragraph, index) => (
        // Two paragraphs may read alike.
        <Paragraph key={index} text={paragraph} />
      ))}
    </div>
  )
}

/** While a long text grows, only its last one is set anew. */
const Paragraph = memo(function Paragraph({ text }: { text: string }) {
  return <p className={cn(PROSE_PARAGRAPH, 'not-first:mt-[0.6em]')}>{text}</p>
})
