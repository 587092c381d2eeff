import { type FileHandle, open } from "node:fs/promises"
import { round } from "../../shared/numbers"
import { remember } from "../../shared/remember"
import type { FileVersion } from "../files/content/file-version"
import { ffprobe, PROBE_TIMEOUT_MS } from "./ffmpeg"

// A card that was pulled out early, or a disk that fails, leaves zeros in a film. Its header is whole, and players go on
// with the last picture and without sound.

/** Compressed pictures and sound never hold so many zeros, but the frames of some cameras and editors end in them. */
const EMPTY_BYTES = 4096
/** Nothing compressed begins with so many. */
const EMPTY_START_BYTES = 64
/** So many places are looked at: a hole of a second is met in a film of eight minutes. */
const LOOKS = 500
const AT_ONCE = 16
/** Samples that are kept as they are can be all zeros: silence, or a black picture. */
const PLAIN = /^(pcm_|rawvideo|v210|v308|v408|v410|r210|r10k|ayuv|yuv4|wrapped)/

/**
 * These never write three zeros in a row, and what fills up a frame stands behind it. Only cameras that write whole pictures
 * may fill up each of a frame's two fields.
 */
const ESCAPED = /^(h264|hevc) (?!.*Intra)/

/** What of a film or sound is missing in its middle, as a sentence; nothing for a whole one. */
export const holesOf = remember(async ({ path }: FileVersion): Promise<string | undefined> => {
  const file = await open(path)
  try {
    return await damageIn(file, path)
  } finally {
    await file.close()
  }
})

async function damageIn(file: FileHandle, path: string): Promise<string | undefined> {
  const places = await emptyPlaces(file)
  if (places.length === 0) return undefined
  const all = await packetsOf(path)
  const packets = all.filter(({ isPlain }) => !isPlain)
  const isSilence = (at: number) => all.some((packet) => packet.isPlain && packet.at <= at && at < packet.end)
  const lost: typeof packets = []
  for (const packet of packets) {
    const { at, end } = packet
    if (!places.some((place) => at <= place && place < end)) continue
    const goesOn = async () => (await isEmpty(file, end, EMPTY_START_BYTES)) && !isSilence(end)
    const isTorn = async () => packet.isEscaped && !(await isEmpty(file, end - EMPTY_START_BYTES, EMPTY_START_BYTES))
    if ((await isEmpty(file, at, EMPTY_START_BYTES)) || (await goesOn()) || (await isTorn())) lost.push(packet)
  }
  // Some containers are read on from where they make sense again.
  const next = packets.filter(({ at }) => at > places.at(-1)!).sort((a, b) => a.at - b.at)[0]
  if (lost.length === 0) return undefined
  const times = [...lost, ...(next ? [next] : [])].map(({ time }) => time)
  const [from, until] = [Math.max(0, Math.min(...times)), Math.max(...times)].map((time) => round(time, 1))
  return `It is damaged ${from === until ? `at ${from} s` : `between ${from} s and ${until} s`}. Copy it again.`
}

/** The places of those looked at around which the file is empty. */
async function emptyPlaces(file: FileHandle): Promise<number[]> {
  const { size } = await file.stat()
  const step = Math.max(EMPTY_BYTES, size / LOOKS)
  const found: number[] = []
  const look = async (at: number) => {
    if ((await isEmpty(file, at, EMPTY_START_BYTES)) && (await isEmpty(file, at, EMPTY_BYTES))) found.push(at)
  }
  for (let at = 0; at < size; at += step * AT_ONCE) {
    const places = Array.from({ length: AT_ONCE }, (_, i) => Math.floor(at + i * step)).filter((place) => place < size)
    await Promise.all(places.map(look))
  }
  return found
}

async function isEmpty(file: FileHandle, at: number, bytes: number): Promise<boolean> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(bytes), 0, bytes, at)
  return bytesRead === bytes && buffer.every((byte) => byte === 0)
}

interface Packet {
  at: number
  end: number
  /** When it plays. */
  time: number
  isPlain: boolean
  isEscaped: boolean
}

/** Where the file's packets lie. */
async function packetsOf(path: string): Promise<Packet[]> {
  const entries = "stream=index,codec_name,profile:packet=stream_index,pts_time,pos,size"
  const args = ["-v", "quiet", "-show_entries", entries, "-of", "json=c=1"]
  const { stdout } = await ffprobe(path, args, { timeoutMs: PROBE_TIMEOUT_MS })
  const { streams = [], packets = [] } = JSON.parse(stdout.toString()) as {
    streams?: { index: number; codec_name?: string; profile?: string }[]
    packets?: { stream_index: number; pts_time?: string; pos?: string; size?: string }[]
  }
  const streamsOf = (kind: RegExp) =>
    new Set(
      streams.filter(({ codec_name, profile }) => kind.test(`${codec_name} ${profile}`)).map(({ index }) => index),
    )
  const [plain, escaped] = [streamsOf(PLAIN), streamsOf(ESCAPED)]
  return packets
    .filter(({ pts_time, pos }) => pts_time && pos)
    .map(({ stream_index, pts_time, pos, size }) => ({
      at: Number(pos),
      end: Number(pos) + Number(size),
      time: Number(pts_time),
      isPlain: plain.has(stream_index),
      isEscaped: escaped.has(stream_index),
    }))
}
