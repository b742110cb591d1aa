export { SettingsWorkspace } from './settings-workspace.tsx'
