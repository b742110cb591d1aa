/** What tours point at: an element of the page has the value as its `data-tour`. */
export const TOUR_TARGETS = {
  shelf: 'shelf',
  goal: 'goal',
  assistant: 'ai-launcher',
  palette: 'palette',
  settings: 'settings',
  assetFilters: 'asset-filters',
  assetNew: 'asset-new',
  assetDialog: 'asset-dialog',
  assetModeManual: 'asset-mode-manual',
  assetFieldName: 'asset-field-name',
  assetFieldType: 'asset-field-type',
  assetFieldCoreSetting: 'asset-field-coreSetting',
  assetFieldImportance: 'asset-field-importance',
  assetFieldRelations: 'asset-field-relations',
  assetDialogClose: 'asset-dialog-close',
  skillsPanel: 'skills-panel',
  skillsCreate: 'skills-create',
  skillEditor: 'skill-editor',
  skillModeManual: 'skill-mode-manual',
  skillFieldName: 'skill-field-name',
  skillFieldDescription: 'skill-field-description',
  skillFieldTargets: 'skill-field-targets',
  skillFieldTools: 'skill-field-tools',
  skillFieldBody: 'skill-field-body',
  skillEditorClose: 'skill-editor-close',
  skillsMarketTab: 'skills-market-tab',
  skillsMarket: 'skills-market',
} as const

export type TourTarget = keyof typeof TOUR_TARGETS

/** The first one that can be seen: a form keeps fields that it doesn't show. */
export function findTourTarget(target: TourTarget): HTMLElement | undefined {
  const found = document.querySelectorAll<HTMLElement>(`[data-tour="${TOUR_TARGETS[target]}"]`)
  return [...found].find((element) => element.checkVisibility({ visibilityProperty: true }))
}
