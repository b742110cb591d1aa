import { type MessageKey, useTranslation } from '../../../shell/index.ts'
import { useNovelLanguage } from '../novel-language.tsx'
import { type CalledDocument, documentNameOf } from './called-document.ts'

interface TitledProps {
  /** A text with a place for the {title}. */
  textKey: MessageKey
  document: CalledDocument
}

/** A sentence about one of the author's texts. The title stands in the manuscript's face, as all their words do. */
export function Titled({ textKey, document }: TitledProps) {
  const { t } = useTranslation()
  const lang = useNovelLanguage()
  const { title } = document
  if (title === undefined) return t(textKey, { title: documentNameOf(document, t) })
  const [before, after] = t(textKey).split('{title}')
  return (
    <>
      {before}
      <span lang={lang} className="manuscript">
        {title}
      </span>
      {after}
    </>
  )
}
