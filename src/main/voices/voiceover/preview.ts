import type { Engine } from "../engines/engine"
import { voiceName } from "../engines/engines"
import type { Voices } from "../voices"
import { createVoiceover, type Speaker } from "./voiceover"

const LINE = "Here is how this voice sounds, reading a line from your next video."

/** A sample of a voice, which is made once; gives the path of its sound. */
export async function voicePreview(voices: Voices, folder: string, engine: Engine, voice: string): Promise<string> {
  const asked = { voice: voiceName(engine, voice), quality: "final", texts: [LINE] } as const
  const { approximated: _, ...read } = await voices.prepare(asked)
  const speaker: Speaker = {
    speak: (request) => voices.speak(request),
    // Nobody sees its words.
    transcribe: async () => ({ segments: [] }),
  }
  // Mandarin voices read English, too.
  const request = { ...read, text: LINE, language: "en", speed: 1, quality: "final" } as const
  return (await createVoiceover(speaker, request, folder)).path
}
