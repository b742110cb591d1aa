/*
 * Describes a report as an artifact of the assistant: its label, its icon, its viewer, which a
 * dynamic import brings in late, and the shape in which it is written, with `withoutTime` applied
 * to the title.
 */
import { BookOpenCheck } from 'lucide-react'
import { withoutTime } from '../../../../shared/research/index.ts'
import type { ArtifactKind } from '../../../assistant/index.ts'
import { lateView } from '../../../shell/index.ts'

const DeconstructionReportArtifact = lateView(
  async () => (await import('./deconstruction-report.tsx')).DeconstructionReportArtifact,
)

const report: ArtifactKind = {
  label: () => 'reportReader.label',
  icon: () => BookOpenCheck,
  Viewer: (props) => <DeconstructionReportArtifact {...props} />,
  written: ({ kind, id, title }) => ({ kind, id, title: withoutTime(title) }),
}

/** What lies open beside a conversation that has taken a book apart. */
export const reportArtifactKinds = { report }
