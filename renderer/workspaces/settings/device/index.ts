export { LocalDataResetSection } from './reset-section.tsx'
