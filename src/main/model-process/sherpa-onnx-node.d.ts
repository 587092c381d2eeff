// The package has no types of its own. These are for what the process uses of it.
declare module "sherpa-onnx-node" {
  interface Sound {
    samples: Float32Array
    sampleRate: number
    /** Whether the samples may stay in the library's own memory, which no message can carry. */
    enableExternalBuffer?: boolean
  }

  // Sound goes into a stream and the stream into a call such as decode or compute. In listen.ts a
  // new one is made for each window, so no window's sound runs into the next.
  interface OfflineStream {
    acceptWaveform(sound: Sound): void
  }

  interface Threads {
    numThreads: number
    provider?: string
  }

  interface WhisperFiles {
    encoder: string
    decoder: string
    language?: string
    task?: string
    tailPaddings: number
  }

  class OfflineRecognizer {
    constructor(config: {
      featConfig: { sampleRate: number; featureDim: number }
      modelConfig: Threads & {
        transducer?: { encoder: string; decoder: string; joiner: string }
        whisper?: WhisperFiles
        tokens: string
        modelType?: string
      }
    })
    createStream(): OfflineStream
    decode(stream: OfflineStream): void
    /**
     * The lists beside the text are optional, so a caller has to cope with a result that has words
     * but no times.
     */
    getResult(stream: OfflineStream): { text: string; tokens?: string[]; timestamps?: number[]; durations?: number[] }
  }

  class SpokenLanguageIdentification {
    constructor(config: Threads & { whisper: WhisperFiles })
    createStream(): OfflineStream
    compute(stream: OfflineStream): string
  }

  interface Clustering {
    /** -1 leaves the count to the threshold. */
    numClusters: number
    threshold: number
  }

  class OfflineSpeakerDiarization {
    constructor(config: {
      segmentation: { pyannote: { model: string } } & Threads
      embedding: { model: string } & Threads
      clustering: Clustering
      minDurationOn: number
      minDurationOff: number
    })
    /**
     * Takes the clustering alone: a loaded diarization can be given another speaker count or
     * threshold without naming its model files again.
     */
    setConfig(config: { clustering: Clustering }): void
    process(samples: Float32Array): { start: number; end: number; speaker: number }[]
  }

  class Vad {
    constructor(
      config: {
        sileroVad: {
          model: string
          threshold: number
          minSpeechDuration: number
          minSilenceDuration: number
          maxSpeechDuration: number
          windowSize: number
        }
        sampleRate: number
      } & Threads,
      bufferSeconds: number,
    )
    /**
     * Finished stretches of speech wait in a queue: isEmpty tells whether one is there, front
     * reads the first without taking it away, and pop removes it. A loop that leaves out pop reads
     * the same stretch forever. After the last samples, flush closes speech that is still open.
     */
    acceptWaveform(samples: Float32Array): void
    isEmpty(): boolean
    front(enableExternalBuffer: boolean): { start: number; samples: Float32Array }
    pop(): void
    flush(): void
  }

  class AudioTagging {
    constructor(config: { model: { zipformer: { model: string } } & Threads; labels: string; topK: number })
    createStream(): OfflineStream
    compute(stream: OfflineStream, topK: number): { name: string; prob: number }[]
  }

  class OfflineSpeechDenoiser {
    constructor(config: { model: { dpdfnet: { model: string; attenuationLimitDb?: number } } & Threads })
    /**
     * denoise.ts reads the rate from here and sizes its windows by it, so the input file has to
     * have this rate already.
     */
    readonly sampleRate: number
    run(sound: Sound): Sound
  }

  class OfflineTts {
    constructor(config: {
      model: {
        /**
         * Both engines are optional here, so the compiler accepts a config with neither; speak.ts
         * fills in exactly one. The lexicon is one string of paths joined by commas.
         */
        kokoro?: { model: string; voices: string; tokens: string; lexicon: string }
        supertonic?: Record<string, string>
      } & Threads
      ruleFsts?: string
      maxNumSentences: number
    })
    readonly sampleRate: number
    generate(request: {
      text: string
      sid?: number
      speed?: number
      enableExternalBuffer: boolean
      generationConfig?: object
    }): Sound
  }

  // The classes are reached through the default export, as in `new toolkit.Vad(...)`. Their names
  // are exported as types only, so importing one to construct it doesn't compile.
  const toolkit: {
    OfflineRecognizer: typeof OfflineRecognizer
    SpokenLanguageIdentification: typeof SpokenLanguageIdentification
    OfflineSpeakerDiarization: typeof OfflineSpeakerDiarization
    Vad: typeof Vad
    AudioTagging: typeof AudioTagging
    OfflineSpeechDenoiser: typeof OfflineSpeechDenoiser
    OfflineTts: typeof OfflineTts
  }
  export default toolkit
  export type {
    AudioTagging,
    OfflineRecognizer,
    OfflineSpeakerDiarization,
    OfflineSpeechDenoiser,
    OfflineTts,
    SpokenLanguageIdentification,
  }
}
