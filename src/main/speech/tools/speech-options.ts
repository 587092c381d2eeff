import { invalidInput } from "../../../shared/failure"
import { whisperLanguage } from "../../../shared/speech/languages"
import type { SpeechOptions } from "../../model-process/words/transcribe"
import type { WhisperModel } from "../../models/manifests"

/** How a recording is read for the language and model that were asked for: English alone has models of its own. */
export function speechOptions(asked: {
  language?: string
  model?: WhisperModel
  speakers?: SpeechOptions["speakers"]
}): SpeechOptions {
  const { model, speakers } = asked
  const given = asked.language?.trim().toLowerCase()
  if (!given && !model) return { speakers }
  const whisper = model ?? "base"
  if (!given || given === "auto") return { whisper, language: "auto", speakers }
  const language = whisperLanguage(given)
  if (!language) {
    throw invalidInput(
      `No language model knows "${asked.language}". Pass a two-letter code such as de, es, hi or ja, or auto to detect it.`,
    )
  }
  return language === "en" && !model ? { speakers } : { whisper, language, speakers }
}
