/*
 * Chooses how a link in a text is drawn: plain text for a blank address, NovelLink for a novel, a
 * new window for the rest.
 */
import type { ComponentProps } from 'react'
import { useProjectNavigation } from '../../../shell/index.ts'
import { linkedNovel } from './internal-addresses.ts'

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

/**
 * A component of its own, so that the navigation hook runs only for links to novels.
 */
function NovelLink({ projectId, children, ...attributes }: ComponentProps<'a'> & { projectId: string }) {
  const { openProject } = useProjectNavigation()
  return (
    <a
      onClick={(event) => {
        // The href stays on the anchor, so without this the browser would follow it too.
        event.preventDefault()
        openProject({ projectId })
      }}
      {...attributes}
    >
      {children}
    </a>
  )
}
