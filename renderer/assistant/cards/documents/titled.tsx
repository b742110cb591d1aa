import { type MessageKey, TextAroundName, useTranslation } from '../../../shell/index.ts'
import { useNovelLanguage } from '../novel-language.tsx'
import { type CalledDocument, documentKindKey, documentNameOf } from './called-document.ts'

interface TitledProps {
  /** A text with a place for the {title}. */
  textKey: MessageKey
  document: CalledDocument
}

/** A sentence about one of the author's texts. */
export function Titled({ textKey, document }: TitledProps) {
  const { t } = useTranslation()
  const lang = useNovelLanguage()
  const { title, kind } = document
  if (title === undefined) return t(textKey, { title: documentNameOf(document, t) })
  return (
    <>
      <TextAroundName text={t(textKey)} lang={lang}>
        {title}
      </TextAroundName>
      {/* A chapter shares its title with all that there is of it. */}
      {kind && kind !== 'chapter' && ` · ${t(documentKindKey(kind))}`}
    </>
  )
}
