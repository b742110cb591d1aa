import { auth } from './auth.ts'
import { common } from './common.ts'

// A key that stands in two sections takes the text of the later one.
export default { ...common, ...auth }
