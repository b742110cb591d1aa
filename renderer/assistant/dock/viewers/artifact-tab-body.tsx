import type { ReactNode } from 'react'
import type { ArtifactTabRef } from '../tabs/artifact.ts'
import { ArtifactCollection } from './artifact-collection.tsx'
import { AssetArtifact } from './asset-artifact.tsx'
import { ChapterReader } from './chapter-reader.tsx'
import { OutlineArtifact } from './outline-artifact.tsx'
import { PitchBriefPanel } from './pitch-brief-panel.tsx'
import { PlanArtifact } from './plan-artifact.tsx'
import { PlotlineArtifact } from './plotline-artifact.tsx'

interface ArtifactTabBodyProps {
  artifact: ArtifactTabRef
  /** The conversation beside which it stands. */
  sessionId: string
  onClose: () => void
}

/** The viewer of each kind. Whoever draws it gives it the key of the tab: no viewer goes from one thing to another. */
export function ArtifactTabBody({ artifact, sessionId, onClose }: ArtifactTabBodyProps): ReactNode {
  switch (artifact.kind) {
    case 'chapter':
      return <ChapterReader artifact={artifact} sessionId={sessionId} onClose={onClose} />
    case 'plan':
      return <PlanArtifact artifact={artifact} sessionId={sessionId} onClose={onClose} />
    case 'collection':
      return (
        <ArtifactCollection
          artifact={artifact}
          renderEntry={(entry) => (
            <ArtifactTabBody artifact={entry} sessionId={sessionId} onClose={onClose} />
          )}
        />
      )
    case 'asset':
      return <AssetArtifact artifact={artifact} onClose={onClose} />
    case 'plotline':
      return <PlotlineArtifact artifact={artifact} onClose={onClose} />
    case 'outline':
      return <OutlineArtifact artifact={artifact} onClose={onClose} />
    case 'brief':
      return <PitchBriefPanel artifact={artifact} onClose={onClose} />
  }
}
