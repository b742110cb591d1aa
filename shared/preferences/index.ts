export * from './limits.ts'
export * from './requests.ts'
