import { serve } from "../processes/serve"
import { detectFaces, embedFrames, embedText } from "./frames/frames"
import { denoise } from "./sounds/denoise"
import { listen } from "./sounds/listen"
import { speak } from "./voices/speak"
import { findSpeech } from "./words/detect-speech"
import { transcribe } from "./words/transcribe"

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

export type ModelWork = typeof work

process.title = "pelmor-speech"
serve(work)
