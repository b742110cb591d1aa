export { LoadedPage } from './loaded-page.ts'
export type { PageNews, RequestMessage } from './messages.ts'
export { join, pack, unpack } from './packing.ts'
export { bridgeScriptFor, HOST_PATH, ISOLATED_WORLD, isolatedScript } from './scripts.ts'
