export * from './active-work.ts'
export * from './requests.ts'
