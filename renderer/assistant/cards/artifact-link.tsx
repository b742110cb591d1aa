import type { ReactNode } from 'react'
import { artifactKind, type ArtifactTabRef } from '../artifact-kinds.ts'
// Not through the door: the viewers behind it draw cards themselves.
import { useOpenArtifact } from '../dock/use-open-artifact.ts'

/** The name of something that can be looked at beside the conversation; of anything else just the name. */
export function ArtifactLink({ artifact, children }: { artifact?: ArtifactTabRef; children: ReactNode }) {
  return artifact && artifactKind(artifact) ? <Opening artifact={artifact}>{children}</Opening> : children
}

function Opening({ artifact, children }: { artifact: ArtifactTabRef; children: ReactNode }) {
  const openArtifact = useOpenArtifact()
  return (
    <button
      type="button"
      onClick={() => openArtifact(artifact)}
      className="rounded-(--radius-inner) text-start hover:text-(--color-text-accent) hover:underline"
    >
      {children}
    </button>
  )
}
