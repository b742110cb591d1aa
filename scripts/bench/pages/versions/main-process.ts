/*
 * Calls standIn with an empty object, only for its effect on import.
 */
import { standIn } from '../../stand-in.ts'

standIn({})
