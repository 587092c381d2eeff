import { createSignal, onCleanup } from "solid-js"
import { bridge } from "../../../host/bridge"
import { mediaUrl } from "../../../host/media-url"
import { errText, notify } from "../../ui/toast"
import type { Engine, Voice } from "./voiceover"

/** A sample of a voice. Some services offer one; others read it now, which takes a moment. */
export function createSample() {
  const [state, setState] = createSignal<"idle" | "making" | "playing">("idle")
  let sound: HTMLAudioElement | undefined
  let isGone = false

  function stop(): void {
    sound?.pause()
    sound = undefined
    setState("idle")
  }

  async function play({ id }: Engine, voice: string, previewUrl: Voice["previewUrl"]): Promise<void> {
    stop()
    setState("making")
    try {
      const address = previewUrl ?? mediaUrl(await bridge.invoke("app:voice-preview", id, voice))
      if (isGone) return
      sound = new Audio(address)
      sound.onended = stop
      await sound.play()
      // From here on nobody waits for what goes wrong with it.
      sound.onerror = stop
      setState("playing")
    } catch (error) {
      if (isGone) return
      stop()
      notify(`The sample could not be played: ${errText(error)}`, "error")
    }
  }

  onCleanup(() => {
    isGone = true
    sound?.pause()
  })
  return { state, stop, play }
}
