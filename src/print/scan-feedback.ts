import { androidPlugins } from '#src/core/native-shell.ts'

/** Says without a look at the screen that a code was read. A device that can't make a sound stays silent. */
export function playScanBeep(): void {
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
    }, 65)
  } catch {
    // No sound output.
  }
}

export function hapticTap(): void {
  const impact = androidPlugins()?.Haptics?.impact
  if (impact) impact({ style: 'LIGHT' }).catch(() => undefined)
  else navigator.vibrate?.(35)
}
