import { serve } from "../../hosts/serve"
import { denoise } from "./denoise"
import { findSpeech } from "./detect-speech"
import { listen } from "./listen"
import { detectFaces, embedFrames, embedText } from "./pictures"
import { speak } from "./speak"
import { transcribe } from "./transcribe"

// The process in which every model runs that this machine has for speech, voices, sounds and frames. What they take of
// its memory is the system's again when it ends.

const work = {
  transcribe,
  listen,
  "find-speech": findSpeech,
  denoise,
  speak,
  "embed-frames": embedFrames,
  "embed-text": embedText,
  "detect-faces": detectFaces,
}

export type SpeechWork = typeof work

process.title = "pelmor-speech"
serve(work)
