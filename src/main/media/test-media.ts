import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll } from "vitest"
import { makeMedia } from "./test-recipes"

// Media for tests, made by the ffmpeg of this machine. Numbered footage shows each frame's number as a grey.

/** Near enough to lossless, which browsers don't play. */
const SHARP = ["-c:v", "libx264", "-preset", "ultrafast", "-qp", "1"]

export interface TestFolder {
  path: string
  /** Makes a file with ffmpeg; gives its path. */
  make(name: string, ...args: string[]): Promise<string>
  /** Footage of up to 50 frames in which each shows its number. */
  numbered(name: string, fps: string, seconds: number, ...codec: string[]): Promise<string>
  /** A screen recording: red for 5 seconds, blue for 3 and green for 2, each a single frame. */
  recording(name: string): Promise<string>
}

/** A folder that lasts as long as the tests of a file. */
export function testFolder(): TestFolder {
  const folder: TestFolder = {
    path: "",
    async make(name, ...args) {
      const path = join(folder.path, name)
      await makeMedia(path, ...args)
      return path
    },
    numbered: (name, fps, seconds, ...codec) =>
      folder.make(name, ...numberedFrames(fps, seconds), ...(codec.length > 0 ? codec : SHARP)),
    recording: (name) => folder.make(name, ...recordedFrames, "-fps_mode", "vfr", ...SHARP, "-pix_fmt", "yuv420p"),
  }
  beforeAll(async () => {
    folder.path = await mkdtemp(join(tmpdir(), "pelmor-media-"))
  })
  afterAll(() => rm(folder.path, { recursive: true, force: true }))
  return folder
}

const numberedFrames = (fps: string, seconds: number) => [
  ...[
    "-f",
    "lavfi",
    "-i",
    `nullsrc=s=64x36:r=${fps}:d=${seconds},format=yuv420p,geq=lum='16+4*mod(N,50)':cb=128:cr=128`,
  ],
]

const recordedFrames = [
  "-filter_complex",
  [
    "color=red:s=64x36:r=100:d=5[red]",
    "color=blue:s=64x36:r=100:d=3[blue]",
    "color=lime:s=64x36:r=100:d=2[green]",
    "[red][blue][green]concat=n=3,select='eq(n,0)+eq(n,500)+eq(n,800)+eq(n,999)'",
  ].join(";"),
]

/** The number that a grey of numbered footage stands for. */
export const frameNumber = (grey: number) => Math.round((grey * 219) / 255 / 4)

/** Marks an MP4's picture as filmed with the camera turned by a quarter, as phones do. */
export async function turnSideways(path: string): Promise<void> {
  const bytes = await readFile(path)
  const matrix = bytes.indexOf("tkhd") + 4 + 40
  for (const [i, value] of [0, 0x10000, 0, -0x10000, 0, 0].entries()) bytes.writeInt32BE(value, matrix + i * 4)
  await writeFile(path, bytes)
}
