/** What the page asks of this worker, which alone can draw a large photo without holding up the page. */
export interface WantedPhoto {
  file: File
  width: number
  height: number
}

async function draw({ file, width, height }: WantedPhoto): Promise<Blob> {
  const size = { resizeWidth: width, resizeHeight: height, resizeQuality: 'high' } as const
  const bitmap = await createImageBitmap(file, size)
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0)
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 })
}

addEventListener('message', ({ data }: MessageEvent<WantedPhoto>) => {
  // The page hears of a failure as of any other error of this worker.
  draw(data).then((photo) => postMessage(photo), reportError)
})
