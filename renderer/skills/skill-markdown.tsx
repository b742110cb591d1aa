import { useMemo } from 'react'
import type { Components } from 'react-markdown'
import { Markdown, MarkdownLink } from '../shell/index.ts'

/** A skill names its references by the file in which a package would hold them. */
const REFERENCE = /^(?:\.\/)?(?:references\/)?([a-z0-9][a-z0-9-]*)\.md$/

interface SkillMarkdownProps {
  content: string
  idPrefix?: string
  /** Stays the same function as long as the text does, or all of it is drawn anew. */
  onOpenReference: (name: string) => void
}

/** A text of a skill, with links that lead to its references. */
export function SkillMarkdown({ onOpenReference, ...markdown }: SkillMarkdownProps) {
  const components = useMemo(
    (): Components => ({
      a(props) {
        const { href = '' } = props
        const name = REFERENCE.exec(href)?.[1]
        // Any other file of a package isn't here.
        if (!name) return <MarkdownLink {...props} href={/^(\w+:|#|\/)/.test(href) ? href : undefined} />
        return (
          <MarkdownLink
            {...props}
            onClick={(event) => {
              event.preventDefault()
              onOpenReference(name)
            }}
          />
        )
      },
    }),
    [onOpenReference],
  )
  return <Markdown {...markdown} components={components} />
}
