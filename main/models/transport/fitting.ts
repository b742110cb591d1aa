import { resolveOutputReserveTokens } from '../estimate.ts'
import { sizesIn } from './overflow.ts'
import { type ProviderRefusal, runErrorCodeOf } from './refusal.ts'

/** The fields of a request, as far as servers differ about them. */
export type RequestBody = Record<string, unknown>

/** One way in which a model wants to be asked. */
export interface Fitting<Body extends RequestBody = RequestBody> {
  name: string
  apply: (body: Body) => Body
}

export interface Rule<Body extends RequestBody> {
  name: string
  /** How servers say that this is what they don't take. */
  refusal: RegExp
  /** It also helps where a request was too long as a whole. */
  makesRoom?: boolean
  /** Undefined when there is nothing of the kind in the request. */
  fit: (body: Body, message: string) => Fitting<Body>['apply'] | undefined
}

export const without =
  <Body extends RequestBody>(...fields: string[]): Rule<Body>['fit'] =>
  (body) =>
    fields.some((field) => field in body)
      ? (whole) =>
          Object.fromEntries(Object.entries(whole).filter(([field]) => !fields.includes(field))) as Body
      : undefined

/** Codes are no amounts. */
const CODE = /"(code|status)"\s*:\s*"?\d+/g

/** Most refusals name the most that the model gives; what is left of its window differs from request to request. */
export const lowerOutputLimit =
  <Body extends RequestBody>(...fields: string[]): Rule<Body>['fit'] =>
  (body, message) => {
    if (/context/i.test(message)) return undefined
    const asked = limitOf(body, fields)
    const amounts = message.replace(CODE, '').match(/\d[\d,]*/g) ?? []
    const numbers = amounts.map((text) => Number(text.replaceAll(',', '')))
    const most = Math.max(...numbers.filter((number) => number < asked))
    return most > 1 ? limitedTo(most, fields) : undefined
  }

/**
 * Some servers count the room for the answer as a part of what they read. One that is longer than the whole window would be
 * refused however short the conversation is.
 */
export const answerWithinWindow =
  <Body extends RequestBody>(...fields: string[]): Rule<Body>['fit'] =>
  (body, message) => {
    const { windowTokens } = sizesIn(message)
    const asked = limitOf(body, fields)
    const most = resolveOutputReserveTokens(asked, windowTokens)
    return most < asked ? limitedTo(most, fields) : undefined
  }

const limitOf = (body: RequestBody, fields: readonly string[]) =>
  Number(fields.map((field) => body[field]).find(Boolean))

const limitedTo =
  <Body extends RequestBody>(most: number, fields: readonly string[]): Fitting<Body>['apply'] =>
  (whole) => {
    const field = fields.find((name) => typeof whole[name] === 'number')
    return field ? { ...whole, [field]: Math.min(Number(whole[field]), most) } : whole
  }

/** What to change after this refusal, or nothing when another request would fare no better. */
export function proposeFitting<Body extends RequestBody>(
  rules: readonly Rule<Body>[],
  body: Body,
  refusal: ProviderRefusal,
  applied: readonly Fitting<Body>[],
): Fitting<Body> | undefined {
  const isTooLong = runErrorCodeOf(refusal) === 'context_budget_exceeded'
  const message = refusal.body ?? refusal.message ?? ''
  for (const { name, refusal: pattern, makesRoom = false, fit } of rules) {
    // Whoever shortens the conversation helps more than an answer without room.
    if (isTooLong !== makesRoom) continue
    if (applied.some((fitting) => fitting.name === name) || !pattern.test(message)) continue
    const apply = fit(body, message)
    if (apply) return { name, apply }
  }
  return undefined
}

export const fitted = <Body extends RequestBody>(body: Body, fittings: readonly Fitting<Body>[]): Body =>
  fittings.reduce((fitting, { apply }) => apply(fitting), body)
