import { type ComponentProps, type ComponentType, createContext, type ReactNode, useContext } from 'react'
import { defaultUrlTransform } from 'react-markdown'
import { useProjectNavigation } from '../../../shell/index.ts'
import { linkedNovel } from './internal-addresses.ts'

type LinkView = ComponentType<ComponentProps<'a'>>

/** Where the links of a text may lead, and how they look. */
interface MarkdownPolicyValue {
  transformUrl: (url: string) => string
  Link: LinkView
}

/** A novel opens here, everything else in the system's browser. A link that leads nowhere is plain text. */
export function MarkdownLinkContent({ href, children, ...attributes }: ComponentProps<'a'>) {
  const projectId = linkedNovel(href)
  if (!href?.trim()) return <span {...attributes}>{children}</span>
  if (projectId)
    return (
      <NovelLink projectId={projectId} href={href} {...attributes}>
        {children}
      </NovelLink>
    )
  return (
    <a href={href} target="_blank" rel="noreferrer" {...attributes}>
      {children}
    </a>
  )
}

function NovelLink({ projectId, children, ...attributes }: ComponentProps<'a'> & { projectId: string }) {
  const { openProject } = useProjectNavigation()
  return (
    <a
      onClick={(event) => {
        event.preventDefault()
        openProject({ projectId })
      }}
      {...attributes}
    >
      {children}
    </a>
  )
}

const PolicyContext = createContext<MarkdownPolicyValue>({
  transformUrl: defaultUrlTransform,
  Link: MarkdownLinkContent,
})

export const useMarkdownPolicy = (): MarkdownPolicyValue => useContext(PolicyContext)

/** Gives the texts inside another rule for their links; `value` must be stable. */
export function MarkdownPolicy({ value, children }: { value: MarkdownPolicyValue; children: ReactNode }) {
  return <PolicyContext value={value}>{children}</PolicyContext>
}
