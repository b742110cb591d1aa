export * from './defaults.ts'
export * from './limits.ts'
export * from './requests.ts'
