// Calls that write reports on books, and templates from them.
export { ResearchToolRenderer } from './research-tool.tsx'
export { ResearchRenderer } from './research-read.tsx'
