import type { ComponentProps, MouseEvent } from 'react'
import { useProjectNavigation } from '../frame/navigation/use-project-navigation.ts'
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
  if (href.startsWith('#'))
    return (
      <a href={href} onClick={goToPlace} {...attributes}>
        {children}
      </a>
    )
  return (
    <a href={href} target="_blank" rel="noreferrer" {...attributes}>
      {children}
    </a>
  )
}

/** To a footnote and back. The part of the address that a browser would use for it says which page is open. */
function goToPlace(event: MouseEvent<HTMLAnchorElement>): void {
  event.preventDefault()
  const place = document.getElementById(decodeURIComponent(event.currentTarget.hash.slice(1)))
  place?.scrollIntoView({ block: 'nearest' })
  // The next Tab goes on from there.
  if (place && place.tabIndex < 0) place.tabIndex = -1
  place?.focus({ preventScroll: true })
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
