// Pictures as pages and main process speak of them.
export * from './addresses.ts'
export * from './assistant-image.ts'
export type * from './requests.ts'
