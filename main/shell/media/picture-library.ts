import type { Sharp, SharpOptions } from 'sharp'

const DECODERS = ['Jpeg', 'Png', 'Webp'].map((format) => `VipsForeignLoad${format}`)

let loading: Promise<(bytes: Uint8Array, options: SharpOptions) => Sharp> | undefined

/**
 * The image library, fetched by the first picture: most starts never need it. It decodes on threads of its
 * own, and only the formats that we accept, whatever a file calls itself.
 */
export function pictureLibrary(): Promise<(bytes: Uint8Array, options: SharpOptions) => Sharp> {
  loading ??= import('sharp').then(({ default: sharp }) => {
    sharp.block({ operation: ['VipsForeignLoad'] })
    sharp.unblock({ operation: DECODERS })
    // Every picture is decoded once, so remembered ones would only hold memory.
    sharp.cache(false)
    return (bytes, options) => sharp(bytes, options)
  })
  return loading
}
