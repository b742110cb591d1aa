export { LoadedPage } from './loaded-page.ts'
export { join, pack, unpack } from './packing.ts'
export {
  bridgeScriptFor,
  HOST_PATH,
  ISOLATED_WORLD,
  isolatedScript,
  type PageNews,
  type RequestMessage,
} from './scripts.ts'
