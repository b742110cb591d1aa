/** How component styles are compiled, for the page build and for component tests alike. */
export const stylexOptions = {
  styleResolution: 'property-specificity',
  useCSSLayers: { prefix: 'velmor-base' },
  lightningcssOptions: { minify: true, targets: { chrome: 130 << 16 } },
} as const
