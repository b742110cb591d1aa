export { AddProvider } from './add-provider.tsx'
export { ModelProviderSettings } from './provider-list.tsx'
