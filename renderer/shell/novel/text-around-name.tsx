interface TextAroundNameProps {
  /** With a placeholder where the name belongs. */
  text: string
  /** The language of the novel from which the name is. */
  lang: string | undefined
  children: string
}

/** Something said about a novel, a text or an asset. Its name stands in the manuscript's face, as all words of authors do. */
export function TextAroundName({ text, lang, children }: TextAroundNameProps) {
  const [before, after] = text.split(/\{\w+\}/)
  return (
    <>
      {before}
      <span lang={lang} className="manuscript">
        {children}
      </span>
      {after}
    </>
  )
}
