// What the program says of a finished chapter: the issues that a review has found, and the report of how it reads.
export * from './findings.ts'
export * from './report.ts'
export * from './requests.ts'
