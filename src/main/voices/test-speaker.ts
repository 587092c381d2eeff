/*
 * A speaker for tests that needs no engine. Speaking writes a quiet tone as a WAV file, and
 * transcribing hands the expected words back with made-up times. Both note their input in arrays
 * that are returned beside the methods, so a test can check what was read and how often.
 */
import { writeWav } from "../sound/effects/wav"
import { RATE } from "./sound"
import type { Speaker } from "./voiceover/voiceover"

/** Says a word each second, as a tone, and notes what it was given. */
export function testSpeaker() {
  const read: string[][] = []
  const aligned: string[][] = []
  const speaker: Speaker = {
    async speak({ chunks, output }) {
      const texts = chunks.map(({ text }) => text)
      read.push(texts)
      // One second a word: "Hello Zorvax" gives 2 seconds, which is 2 × 44,100 = 88,200 samples.
      const duration = texts.join(" ").split(" ").length
      const tone = new Float32Array(duration * RATE).map((_, i) => 0.1 * Math.sin(i / 20))
      await writeWav(output, [tone], RATE)
      return { duration }
    },
    async transcribe(_path, { words }) {
      aligned.push(words)
      // Word i runs from second i to i + 1, which fits the length of the tone above.
      return { segments: [{ text: "", words: words.map((text, i) => ({ text, start: i, end: i + 1 })) }] }
    },
  }
  return { ...speaker, read, aligned }
}
