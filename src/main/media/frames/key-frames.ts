import { open, stat } from "node:fs/promises"
import { editOf, findIndex, keysOf, kindOf, showTimes, startOf, timescaleOf } from "../../../shared/media/film-index"
import { fileStamp } from "../../../shared/media/stamp"

const known = new Map<string, Promise<number[] | undefined>>()
const MOST_KNOWN = 50

/**
 * When the key frames of a film begin, in seconds of it: nothing where no index tells that quickly. It is asked for each
 * part of a film that comes into view, and the index of a long one is large.
 */
export async function keyFrames(path: string): Promise<number[] | undefined> {
  const film = `${path}:${await stat(path).then(fileStamp, () => "")}`
  const keys = known.get(film) ?? readKeyFrames(path)
  if (known.size > MOST_KNOWN) known.clear()
  known.set(film, keys)
  return keys
}

async function readKeyFrames(path: string): Promise<number[] | undefined> {
  const file = await open(path).catch(() => undefined)
  try {
    const index = await findIndex(async (position, length) => {
      const { buffer, bytesRead } = await file!.read(Buffer.allocUnsafe(length), { position })
      return buffer.subarray(0, bytesRead)
    })
    const track = index?.all("trak").find((track) => kindOf(track) === "vide")
    const edit = track && editOf(track, index!)
    // Films that are recorded piece by piece have their index spread over the file.
    if (!edit || index!.at("mvex")) return undefined
    const samples = track.at("mdia", "minf", "stbl")!
    const count = samples.at("stsz")!.view.getUint32(8)
    const start = Math.min(...index!.all("trak").map((other) => startOf(other, index!)))
    const scale = timescaleOf(track.at("mdia", "mdhd")!)
    const isKey = keysOf(samples, count)
    const keys: number[] = []
    for (const [sample, time] of showTimes(samples, count).entries()) {
      if (isKey[sample]) keys.push(time / scale + edit.offset - start)
    }
    return keys
  } catch {
    // A damaged index ends before its numbers do, and ffmpeg makes of it what it can.
    return undefined
  } finally {
    await file?.close()
  }
}
