export type * from './host.ts'
export type { DesktopSettings, Permission } from './settings.ts'
export { createDesktopHost, type ChromiumDesktopHost } from './desktop-host.ts'
export { becomeOnlyInstance } from './system/instance.ts'
