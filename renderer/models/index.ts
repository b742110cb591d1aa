// Which model answers: what an author can choose from, and what has been chosen.
export { getBrandIcon } from './brand-icon.tsx'
export { ModelMenu } from './model-menu.tsx'
export { useComposerModelControls } from './use-composer-model-controls.ts'
export { useModelProviders } from './use-model-providers.ts'
export { readSurfaceModels } from './surface-models.ts'
export { servingModel } from './serving-model.ts'
export { useWorkloadModels } from './use-workload-models.ts'
