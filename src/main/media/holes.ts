import { open } from "node:fs/promises"
import { round } from "../../shared/numbers"
import { remember } from "../../shared/remember"
import type { FileVersion } from "../files/content/file-version"
import { ffprobe, PROBE_TIMEOUT_MS } from "./ffmpeg"

// A card that was pulled out early, or a disk that fails, leaves zeros in a film. Its header is whole, and players go on
// with the last picture and without sound.

/** Compressed pictures and sound never hold so many zeros. */
const EMPTY_BYTES = 4096
/** So many places are looked at: a hole of a second is met in a film of eight minutes. */
const LOOKS = 500
const AT_ONCE = 16
/** Samples that are kept as they are can be all zeros: silence, or a black picture. */
const PLAIN = /^(pcm_|rawvideo|v210|v308|v408|v410|r210|r10k|ayuv|yuv4|wrapped)/

/** What of a film or sound is missing in its middle, as a sentence; nothing for a whole one. */
export const holesOf = remember(async ({ path }: FileVersion): Promise<string | undefined> => {
  const places = await emptyPlaces(path)
  if (places.length === 0) return undefined
  const packets = await packetsOf(path)
  const lost = packets.filter(({ at, end }) => places.some((place) => at <= place && place < end))
  // Some containers are read on from where they make sense again.
  const next = packets.filter(({ at }) => at > places.at(-1)!).sort((a, b) => a.at - b.at)[0]
  if (lost.length === 0) return undefined
  const times = [...lost, ...(next ? [next] : [])].map(({ time }) => time)
  const [from, until] = [Math.max(0, Math.min(...times)), Math.max(...times)].map((time) => round(time, 1))
  return `It is damaged ${from === until ? `at ${from} s` : `between ${from} s and ${until} s`}. Copy it again.`
})

/** The places of those looked at around which the file is empty. */
async function emptyPlaces(path: string): Promise<number[]> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const step = Math.max(EMPTY_BYTES, size / LOOKS)
    const found: number[] = []
    const look = async (at: number) => {
      const isEmpty = async (bytes: number) => {
        const { buffer, bytesRead } = await file.read(Buffer.alloc(bytes), 0, bytes, at)
        return bytesRead === bytes && buffer.every((byte) => byte === 0)
      }
      if ((await isEmpty(64)) && (await isEmpty(EMPTY_BYTES))) found.push(at)
    }
    for (let at = 0; at < size; at += step * AT_ONCE) {
      const places = Array.from({ length: AT_ONCE }, (_, i) => Math.floor(at + i * step)).filter(
        (place) => place < size,
      )
      await Promise.all(places.map(look))
    }
    return found
  } finally {
    await file.close()
  }
}

/** Where the packets of compressed streams lie in the file, and when they play. */
async function packetsOf(path: string): Promise<{ at: number; end: number; time: number }[]> {
  const entries = "stream=index,codec_name:packet=stream_index,pts_time,pos,size"
  const args = ["-v", "quiet", "-show_entries", entries, "-of", "json=c=1"]
  const { stdout } = await ffprobe(path, args, { timeoutMs: PROBE_TIMEOUT_MS })
  const { streams = [], packets = [] } = JSON.parse(stdout.toString()) as {
    streams?: { index: number; codec_name?: string }[]
    packets?: { stream_index: number; pts_time?: string; pos?: string; size?: string }[]
  }
  const plain = new Set(streams.filter(({ codec_name = "" }) => PLAIN.test(codec_name)).map(({ index }) => index))
  return packets
    .filter(({ stream_index, pts_time, pos }) => !plain.has(stream_index) && pts_time && pos)
    .map(({ pts_time, pos, size }) => ({ at: Number(pos), end: Number(pos) + Number(size), time: Number(pts_time) }))
}
