// What the chapters before a place have told: searched, and read in full.
export { type FoundEvent, MAX_FOUND_EVENTS, searchEvents, toFoundEvent } from './find-events.ts'
export { MAX_READ_EVENTS, type ReadEvent, readEvents } from './read-events.ts'
export {
  readToldEvents,
  resolveEventAnchorOrder,
  type ToldEvent,
  walkBackThroughEvents,
} from './told-events.ts'
