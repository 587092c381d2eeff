/*
 * Turns requests, named by channel strings, into calls on the voices, the local speaker and the
 * scripts. Engines arrive as plain ids, so the handlers that work on one engine look it up first
 * and pass on what they find. Changes to settings or keys are saved and then the engine's
 * remembered voices are dropped. Script requests go straight through, except that writes run
 * inside asConflict.
 */
import { invalidInput } from "../../shared/failure"
import { log } from "../log/log"
import { asConflict } from "../projects/handlers/files"
import type { Engine } from "./engines/engine"
import { findEngine } from "./engines/engines"
import type { LocalSpeaker } from "./local-speaker"
import type { ScriptChange, Scripts } from "./narration/scripts"
import type { VoiceSettings } from "./settings"
import { voicePreview } from "./voiceover/preview"
import type { Quality } from "./voiceover/voiceover"
import type { Voices } from "./voices"

interface Uses {
  voices: Voices
  localSpeaker: Pick<LocalSpeaker, "install">
  scripts: Scripts
  /** The folder of the voices' samples. */
  voicePreviews: string
}

export function voiceHandlers({ voices, localSpeaker, scripts, voicePreviews }: Uses) {
  return {
    /** What the user can choose; never a key. */
    "app:voice-engines": async () => ({
      engines: await voices.statuses(),
      settings: await voices.settings.get(),
      defaultEngine: (await voices.defaultEngine()).id,
    }),
    "app:voice-update": async (patch: VoiceSettings) => {
      // Saving comes first, so that a list fetched after the forgetting is not made from the old
      // settings.
      await voices.settings.update(patch)
      // Another server has other voices.
      if (patch.custom) voices.forget("custom")
    },
    /** A blank key takes the saved one away. */
    "app:voice-set-key": async (engine: string, key: string) => {
      // An unknown engine throws here, before a key is stored under its id.
      const { id } = known(engine)
      await voices.settings.setKey(id, key)
      voices.forget(id)
    },
    "app:voice-voices": (engine: string) => voices.voices(known(engine)),
    "app:voice-models": (engine: string) => voices.models(known(engine)),
    /** The path of a sample's sound. */
    "app:voice-preview": (engine: string, voice: string) => voicePreview(voices, voicePreviews, known(engine), voice),
    /** Downloads a local engine's model. Whoever asks hears how it ended, and may leave before. */
    "app:voice-install": async (engine: string) => {
      const local = known(engine)
      // A cloud engine has no model to download, so the request ends quietly instead of failing.
      if (local.kind !== "local") return
      await localSpeaker.install(local).catch((error) => {
        log("warn", `[voice] ${error.message}`)
        // Thrown again after logging, so that the asker still hears of the failure.
        throw error
      })
    },

    "project:script": (project: string) => scripts.read(project),
    "project:script-exists": (project: string) => scripts.exists(project),
    "project:script-write": (project: string, change: ScriptChange, expect?: string | null) =>
      asConflict(() => scripts.write(project, change, { expect })),
    "project:script-voice": (project: string, quality?: Quality) => scripts.voice(project, { quality }),
  }
}

/**
 * In an async handler this throw becomes a rejected promise; in the plain ones, such as the list
 * of voices, it is thrown by the call itself.
 */
function known(id: string): Engine {
  const engine = findEngine(id)
  if (!engine) throw invalidInput(`There is no voice engine "${id}".`)
  return engine
}
