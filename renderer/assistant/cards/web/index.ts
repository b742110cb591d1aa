export { WebFetchToolRenderer } from './fetch-tool.tsx'
export { WebSearchToolRenderer } from './search-tool.tsx'
