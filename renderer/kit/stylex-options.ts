/** A compiled rule: its class, its CSS, and the rank by which it finds its layer. */
type CompiledRule = [className: string, css: object, rank: number]

/** Ranks below this one stand outside every layer. */
const FIRST_LAYER = 1000

/**
 * The compiler leaves custom properties outside its layers, where they would outrank every theme. This puts
 * them into its weakest layer. Rank 0 is for what is no rule, such as keyframes.
 */
const layerCustomProperties = () => ({
  post({ metadata }: { metadata: { stylex?: CompiledRule[] } }) {
    for (const rule of metadata.stylex ?? []) {
      if (rule[2] >= 1 && rule[2] < FIRST_LAYER) rule[2] += FIRST_LAYER
    }
  },
})

/** How component styles are compiled, for the page build and for component tests alike. */
export const stylexOptions = {
  styleResolution: 'property-specificity',
  useCSSLayers: { prefix: 'velmor-base' },
  lightningcssOptions: { minify: true, targets: { chrome: 130 << 16 } },
  babelConfig: { plugins: [layerCustomProperties] },
} as const
