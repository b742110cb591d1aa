import { artifactKind, type ArtifactViewerProps } from '../../artifact-kinds.ts'

/** The viewer of each kind. Whoever draws it gives it the key of the tab: no viewer goes from one thing to another. */
export function ArtifactTabBody(props: ArtifactViewerProps) {
  const kind = artifactKind(props.artifact)
  return kind && <kind.Viewer {...props} />
}
