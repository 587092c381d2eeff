import { open } from "node:fs/promises"
import { editOf, findIndex, keysOf, kindOf, showTimes, startOf, timescaleOf } from "../../../shared/media/film-index"
import { remember } from "../../../shared/remember"
import { type FileVersion, fileVersion } from "../../files/content/file-version"
import { ifUnreadable } from "../../files/if-missing"

/**
 * When the key frames of a film begin, in seconds of it: nothing where no index tells that quickly. It is asked for each
 * part of a film that comes into view, and the index of a long one is large.
 */
export async function keyFrames(path: string): Promise<number[] | undefined> {
  const film = await fileVersion(path).catch(ifUnreadable(undefined))
  return film && keysOfFilm(film)
}

const keysOfFilm = remember(readKeyFrames, { most: 50 })

async function readKeyFrames({ path }: FileVersion): Promise<number[] | undefined> {
  const file = await open(path).catch(ifUnreadable(undefined))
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
