import type { ComponentType } from 'react'
import type { MessageKey } from '../../shell/index.ts'
import { DeconstructButton, ReportLibrary } from './library/report-library.tsx'
import { RankingsDiscovery } from './rankings/rankings.tsx'
import type { ReferencesViewId } from './search.ts'
import { NewTemplateButton } from './templates/new-template-button.tsx'
import { TemplateLibrary } from './templates/template-library.tsx'

interface ReferencesView {
  id: ReferencesViewId
  labelKey: MessageKey
  List: ComponentType
  /** How the author comes to another one: stands beside the title of the page. */
  Create?: ComponentType
}

/** The lists of the page, each behind its tab. The first one is open where the address names none. */
export const VIEWS: readonly [ReferencesView, ...ReferencesView[]] = [
  {
    id: 'library',
    labelKey: 'researchReferences.reports',
    List: ReportLibrary,
    Create: DeconstructButton,
  },
  { id: 'rankings', labelKey: 'rankings.discover', List: RankingsDiscovery },
  { id: 'templates', labelKey: 'templates.list.title', List: TemplateLibrary, Create: NewTemplateButton },
]
