import { androidPlugins } from '#src/core/native-shell.ts'

/** Says without a look at the screen that a code was read. */
export const playScanBeep = (): void => playBeep(65)

/** So many milliseconds long. A device that can't make a sound stays silent. */
export function playBeep(length: number): void {
  try {
    const audio = new AudioContext()
    const tone = audio.createOscillator()
    const volume = audio.createGain()
    tone.frequency.value = 880
    volume.gain.value = 0.08
    tone.connect(volume).connect(audio.destination)
    tone.start()
    setTimeout(() => {
      tone.stop()
      void audio.close()
    }, length)
  } catch {
    // No sound output.
  }
}

export function hapticTap(): void {
  const impact = androidPlugins()?.Haptics?.impact
  if (impact) impact({ style: 'LIGHT' }).catch(() => undefined)
  else navigator.vibrate?.(35)
}
