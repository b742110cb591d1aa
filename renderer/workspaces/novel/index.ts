// The page of one novel: where it is written and, in time, planned.
export { NovelRoute } from './novel-route.tsx'
