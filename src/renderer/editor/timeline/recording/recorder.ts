// Records a microphone as it is, and knows when each sound was made: the browser's own recorder tells of neither.

declare global {
  /** Reads what a track brings, piece by piece. */
  var MediaStreamTrackProcessor: new (init: {
    track: MediaStreamTrack
    maxBufferSize?: number
  }) => { readable: ReadableStream<AudioData> }
}

/** So often what there is of a take is handed over. */
const PIECE_MS = 1000
/** A page that is held up for seconds loses nothing. */
const MOST_WAITING = 1000
const CHANNELS = 2
const SAMPLE_BYTES = 2
const FRAME_BYTES = CHANNELS * SAMPLE_BYTES
/** A file that still grows doesn't say how long it is. */
const UNKNOWN = 0xffffffff

export interface Recording {
  /** Resolves once the microphone is heard. Some say nothing until there is a sound. */
  heard: Promise<unknown>
  stop(): void
  /** All of it once it was stopped or the microphone was pulled out; nothing where there was no sound. */
  ended: Promise<RecordedSound | undefined>
}

export interface RecordedSound {
  /** When the first of it was made, on the page's clock. */
  startMs: number
  /** A WAV file. */
  file: Blob
}

interface Piece {
  /** When it was made, on the page's clock. */
  ms: number
  lengthMs: number
  samples: Uint8Array<ArrayBuffer>
}

/** `onPiece` gets the file as it grows. */
export function startRecording(track: MediaStreamTrack, onPiece: (bytes: Uint8Array<ArrayBuffer>) => void): Recording {
  const reader = new MediaStreamTrackProcessor({ track, maxBufferSize: MOST_WAITING }).readable.getReader()
  const pieces: Piece[] = []
  let header: Uint8Array<ArrayBuffer> | undefined
  let handedOver = 0

  const handingOver = setInterval(async () => {
    const fresh = pieces.slice(handedOver).map(({ samples }) => samples)
    if (fresh.length > 0 && handedOver === 0) fresh.unshift(header!)
    handedOver = pieces.length
    if (fresh.length > 0) onPiece(new Uint8Array(await new Blob(fresh).arrayBuffer()))
  }, PIECE_MS)

  const first = reader.read()
  async function record(): Promise<RecordedSound | undefined> {
    for (let { value: sound } = await first; sound; { value: sound } = await reader.read()) {
      header ??= wavHeader(sound)
      const { timestamp, numberOfFrames, sampleRate } = sound
      const lengthMs = (1000 * numberOfFrames) / sampleRate
      pieces.push({ ms: timestamp / 1000, lengthMs, samples: samplesOf(sound) })
      sound.close()
    }
    clearInterval(handingOver)
    if (!header) return undefined
    const { startMs, samples } = inPlace(pieces)
    return { startMs, file: new Blob([header, ...samples], { type: "audio/wav" }) }
  }
  return { heard: first, stop: () => void reader.cancel(), ended: record() }
}

/** Of so many pieces on a busy machine one at least tells its time as it was. */
const LOOK_AT = 20
const GAP_MS = 20

/** Some microphones say nothing for a while: silence keeps what follows in its place. */
export function inPlace(pieces: readonly Piece[]): { startMs: number; samples: Uint8Array<ArrayBuffer>[] } {
  const first = pieces[0]!.ms
  let before = 0
  const late = pieces.map(({ ms, lengthMs }) => {
    const late = ms - first - before
    before += lengthMs
    return late
  })
  const trueAt = (i: number) => Math.min(...late.slice(i, i + LOOK_AT))
  const start = trueAt(0)
  let filled = start
  const samples = pieces.flatMap(({ samples, lengthMs }, i) => {
    const missing = trueAt(i) - filled
    if (missing < GAP_MS) return [samples]
    filled += missing
    const frames = Math.round((missing / lengthMs) * (samples.length / FRAME_BYTES))
    return [new Uint8Array(frames * FRAME_BYTES), samples]
  })
  return { startMs: first + start, samples }
}

/** The samples of both sides in turn, in 16 bits. */
function samplesOf(sound: AudioData): Uint8Array<ArrayBuffer> {
  const { numberOfFrames, numberOfChannels } = sound
  const samples = new Int16Array(numberOfFrames * CHANNELS)
  const side = new Float32Array(numberOfFrames)
  for (let channel = 0; channel < CHANNELS; channel++) {
    const planeIndex = Math.min(channel, numberOfChannels - 1)
    sound.copyTo(side, { planeIndex, format: "f32-planar" })
    for (const [i, value] of side.entries()) samples[i * CHANNELS + channel] = Math.max(-1, Math.min(value, 1)) * 0x7fff
  }
  return new Uint8Array(samples.buffer)
}

function wavHeader({ sampleRate }: AudioData): Uint8Array<ArrayBuffer> {
  const header = new DataView(new ArrayBuffer(44))
  const text = (at: number, letters: string) => {
    for (const [i, letter] of [...letters].entries()) header.setUint8(at + i, letter.charCodeAt(0))
  }
  text(0, "RIFF")
  header.setUint32(4, UNKNOWN, true)
  text(8, "WAVEfmt ")
  header.setUint32(16, 16, true)
  header.setUint16(20, 1, true)
  header.setUint16(22, CHANNELS, true)
  header.setUint32(24, sampleRate, true)
  header.setUint32(28, sampleRate * FRAME_BYTES, true)
  header.setUint16(32, FRAME_BYTES, true)
  header.setUint16(34, 8 * SAMPLE_BYTES, true)
  text(36, "data")
  header.setUint32(40, UNKNOWN, true)
  return new Uint8Array(header.buffer)
}
