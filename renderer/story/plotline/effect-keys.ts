/*
 * Maps each kind of plotline effect to the message that names it; the Record type makes a kind
 * without a label fail type checking.
 */
import type { PlotlineEffectKind } from '../../../shared/story/index.ts'
import type { MessageKey } from '../../shell/index.ts'

export const plotlineEffectKeys: Record<PlotlineEffectKind, MessageKey> = {
  resolve: 'assets.plotlines.effect.resolve',
  reopen: 'assets.plotlines.effect.reopen',
  payoff: 'assets.plotlines.effect.payoff',
  setup: 'assets.plotlines.effect.setup',
  advance: 'assets.plotlines.effect.advance',
  touch: 'assets.plotlines.effect.touch',
}
