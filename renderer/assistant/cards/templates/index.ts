// The card of a novel that is made of a template.
export { TemplatePlanRenderer } from './plan-review.tsx'
