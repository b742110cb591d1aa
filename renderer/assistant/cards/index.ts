export { GenericToolRenderer } from './generic-tool.tsx'
export { toolIcon, toolLabelKey } from './registry.ts'
export { ToolDisclosure } from './tool-disclosure.tsx'
export { toolStage } from './tool-stage.ts'
