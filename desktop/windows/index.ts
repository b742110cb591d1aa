export { ChromiumShell } from './shell.ts'
export type { ChromiumWindow } from './window.ts'
