const TICK_MS = 10

/** A short knock that the hand feels, where the device has one to give. */
export function hapticTick(): void {
  navigator.vibrate?.(TICK_MS)
}
