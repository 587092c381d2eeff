/*
 * Makes short films with ffmpeg and compares the index that `openFilm` reads with the packets that
 * ffprobe lists: time, place, size and key frames. Each film is also cut and delayed, which moves
 * its times. A second test makes films that `openFilm` has to turn down with `undefined`, not with
 * an error.
 */
import { open } from "node:fs/promises"
import { expect, test } from "vitest"
import { ffprobePath, run } from "../../../../../main/media/ffmpeg"
import { testFolder } from "../../../../../main/media/test-media"
import { type Film, openFilm } from "./film"

const folder = testFolder()
const SOURCE = "-f lavfi -i testsrc2=s=64x36:r=30000/1001:d=4 -f lavfi -i sine=d=4 -c:v libx264 -pix_fmt yuv420p"

async function filmOf(path: string): Promise<Film | undefined> {
  const file = await open(path)
  try {
    // Near the end of the file fewer bytes come than were asked for, and only those are passed on.
    return await openFilm(async (position, length) => {
      const { buffer, bytesRead } = await file.read({ buffer: new Uint8Array(length), position })
      return buffer.subarray(0, bytesRead)
    })
  } finally {
    await file.close()
  }
}

interface Packet {
  pts_time: string
  pos: string
  size: string
  flags: string
}

/** The frames as ffmpeg finds them, in the order of their data. */
async function packetsOf(path: string) {
  const entries = "packet=pts_time,pos,size,flags:format=start_time"
  const args = ["-v", "error", "-select_streams", "v", "-show_entries", entries, "-of", "json", path]
  const { stdout } = await run(ffprobePath(), args)
  const { packets, format } = JSON.parse(stdout.toString()) as { packets: Packet[]; format: { start_time: string } }
  // Times count from the start of the whole file, sound included: a packet at 0.75 in a file that
  // starts at 0.5 has the time 0.25.
  return packets.map(({ pts_time, pos, size, flags }) => ({
    time: Number(pts_time) - Number(format.start_time),
    at: Number(pos),
    bytes: Number(size),
    isKey: flags.startsWith("K"),
  }))
}

test.each([
  ["with frames that show before the one they follow", "mp4", ""],
  ["of QuickTime, with its index first", "mov", "-movflags +faststart"],
  ["whose picture begins late", "mp4", "-use_editlist 0 -an"],
  ["whose key frames are followed by earlier ones", "mp4", "-x264-params open-gop=1:keyint=24"],
])("a film %s is read as ffmpeg reads it, also when it is cut or held back", async (_kind, type, options) => {
  // Trimmed, as empty options would leave a space at the end, and ffmpeg would get an empty
  // argument.
  const film = await folder.make(`film.${type}`, ...`${SOURCE} ${options}`.trim().split(" "))
  const copy = (name: string, input: string[], ...output: string[]) =>
    folder.make(name, ...input, "-i", film, ...output, "-c", "copy")
  // In the last one the sound begins at once and the picture half a second later, so its first
  // frame must not be moved to zero.
  const films = [
    film,
    await copy("cut.mp4", ["-ss", "1.31"], "-t", "1.5"),
    await copy("late.mp4", ["-itsoffset", "0.5"], "-map", "0:v"),
    await folder.make(
      "later.mp4",
      "-itsoffset",
      "0.5",
      "-i",
      film,
      "-f",
      "lavfi",
      "-i",
      "sine=d=1",
      "-map",
      "0:v",
      "-map",
      "1",
      "-c:v",
      "copy",
    ),
  ]
  for (const path of films) {
    const { times, samples, data } = (await filmOf(path))!
    const packets = await packetsOf(path)
    // Packets come in the order of decoding but `times` in that of showing, so `data.frame` leads
    // from one to the other.
    const read = packets.map((_, i) => ({
      time: expect.closeTo(times[data.frame[i]!]!, 4),
      at: data.at[i],
      bytes: data.bytes[i],
      isKey: Boolean(data.isKey[i]),
    }))
    // The packets stand on the left because `closeTo` only works within the expected value.
    expect(packets).toEqual(read)
    // The two lists must undo each other: with `samples` 0, 2, 3, 1, `data.frame` is 0, 3, 1, 2.
    expect(Array.from(samples, (sample) => data.frame[sample])).toEqual([...samples.keys()])
  }
})

test.each([
  ["in pieces", "mp4", "-movflags frag_keyframe+empty_moov"],
  ["of another codec", "mp4", "-c:v mpeg4"],
  ["with pixels that aren't square", "mp4", "-vf setsar=4/3"],
  ["in another container", "mkv", ""],
])("a film %s is left to ffmpeg", async (_kind, type, options) => {
  const film = await folder.make(`other.${type}`, ...`${SOURCE} ${options}`.trim().split(" "))
  expect(await filmOf(film)).toBeUndefined()
})
