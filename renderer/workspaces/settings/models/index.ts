export { AddProvider } from './add-provider.tsx'
export { ModelProviderSettings } from './provider-list.tsx'
export { WorkloadModels } from './workload-models.tsx'
