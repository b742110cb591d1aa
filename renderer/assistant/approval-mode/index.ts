export { AgentModeMenu } from './agent-mode-menu.tsx'
