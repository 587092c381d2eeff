/*
 * Uses Whisper models of a chosen size to tell which language is spoken and to write down speech
 * in a given language. Both paths share the encoder and decoder files but keep separate loaded
 * objects. Recognition goes stretch by stretch, and since the text comes without times, each
 * stretch's words are spread over it by length.
 */
import { join } from "node:path"
import toolkit, { type OfflineRecognizer, type SpokenLanguageIdentification } from "sherpa-onnx-node"
import { wordsOf } from "../../../../shared/text/words"
import { WHISPER, type WhisperModel } from "../../../models/manifests"
import { Loaded, ON_PROCESSOR } from "../../loaded"
import type { Audio } from "../../wav"
import { clipForWhisper, detectionClip, spreadWords } from "../language-clips"
import type { Region, TimedWord } from "../timed-words"

const recognizer = new Loaded<OfflineRecognizer>()
/** Its memory is only freed with the object, so one serves for long. */
const identifier = new Loaded<SpokenLanguageIdentification>()

const filesOf = (models: string, size: WhisperModel) => {
  const folder = join(models, WHISPER[size].id)
  return { encoder: join(folder, "encoder.int8.onnx"), decoder: join(folder, "decoder.int8.onnx") }
}

/** The code of the language that is spoken in these stretches. */
export async function identifyLanguage(
  models: string,
  size: WhisperModel,
  audio: Audio,
  speech: readonly Region[],
): Promise<string> {
  const whisper = { ...filesOf(models, size), tailPaddings: -1 }
  // The encoder's path stands for both the models folder and the size, so another size gets
  // another identifier.
  const loaded = await identifier.get(
    whisper.encoder,
    () => new toolkit.SpokenLanguageIdentification({ whisper, ...ON_PROCESSOR }),
  )
  const stream = loaded.createStream()
  // The clip takes the longest stretches first, up to 28 s in total.
  stream.acceptWaveform({ samples: detectionClip(audio, speech), sampleRate: audio.sampleRate })
  return loaded.compute(stream)
}

/** The words of each stretch of speech, with times by their length. */
export async function recognizeLanguage(
  models: string,
  size: WhisperModel,
  language: string,
  audio: Audio,
  speech: readonly Region[],
  onProgress: (done: number, total: number) => void,
): Promise<TimedWord[]> {
  const files = filesOf(models, size)
  // The language is part of the key because it is fixed in the recognizer's configuration; with
  // the path alone, a second language would be read with the first one's settings.
  const loaded = await recognizer.get(`${files.encoder} ${language}`, () => {
    const whisper = { ...files, language, task: "transcribe", tailPaddings: -1 }
    const tokens = join(models, WHISPER[size].id, "tokens.txt")
    return new toolkit.OfflineRecognizer({
      featConfig: { sampleRate: 16_000, featureDim: 80 },
      modelConfig: { whisper, tokens, ...ON_PROCESSOR },
    })
  })
  const words: TimedWord[] = []
  for (const [i, stretch] of speech.entries()) {
    const stream = loaded.createStream()
    stream.acceptWaveform({ samples: clipForWhisper(audio, stretch), sampleRate: audio.sampleRate })
    loaded.decode(stream)
    // Words are spread over `stretch`, not over the clip, which carries added silence that must
    // not stretch their times.
    words.push(...spreadWords(wordsOf(loaded.getResult(stream).text, language), stretch))
    onProgress(i + 1, speech.length)
  }
  return words
}
