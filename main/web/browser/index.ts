export { renderBrowserDocument } from './render.ts'
