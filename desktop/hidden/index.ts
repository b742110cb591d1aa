export { HiddenBrowser } from './hidden-browser.ts'
