/*
 * Puts a stub in place of the browser's Audio that records its instances, then fires the error
 * handler of a playing sample and expects the state to return to idle.
 */
import { createRoot } from "solid-js"
import { expect, test, vi } from "vitest"
import { createSample } from "./sample"
import type { Engine } from "./voiceover"

test("a sample that breaks off can be played again", async () => {
  const sounds: EventTarget[] = []
  vi.stubGlobal(
    "Audio",
    class {
      constructor() {
        sounds.push(this as unknown as EventTarget)
      }
      async play() {}
      pause() {}
    },
  )
  const sample = createRoot(createSample)
  // With a preview address given, play never asks the bridge to make a sample.
  await sample.play({ id: "cartesia" } as Engine, "ada", "https://voices.example/ada.mp3")
  expect(sample.state()).toBe("playing")
  ;(sounds[0] as unknown as { onerror(): void }).onerror()
  expect(sample.state()).toBe("idle")
})
