/*
 * Makes clips that differ in length and tone, and has `readAlike` read them one after the other.
 * Each answer has to equal that of a direct `probeFile`, while `asked` counts how often the
 * callback was needed: once for all five clips of a kind.
 */
import { stat, truncate } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import type { ProbeResult } from "../../shared/media/probe"
import { readAlike } from "./alike"
import { probeFile } from "./probe-file"
import { testFolder } from "./test-media"

const files = testFolder()
const source = (graph: string) => ["-f", "lavfi", "-i", graph]

const [YUV, AAC] = [
  ["-pix_fmt", "yuv420p"],
  ["-c:a", "aac"],
]

test.each<[name: string, ...args: string[]]>([
  ["phone.mp4", ...YUV, ...AAC, "-metadata", "creation_time=2026-05-04T03:02:01Z"],
  ["camera.mov", ...YUV, "-bf", "0", "-c:a", "pcm_s16le"],
  ["action.mp4", ...YUV, "-c:v", "libx265", "-tag:v", "hvc1", "-x265-params", "log-level=none", ...AAC, "-ar", "44100"],
])("clips like %s are read as ffprobe would", async (name, ...args) => {
  let asked = 0
  for (const [i, [picture, sound]] of [
    [1, 1],
    [2.3, 2.3],
    [1.77, 1.9],
    [3.01, 2.5],
    [0.84, 0.84],
  ].entries()) {
    const film = [
      ...source(`testsrc=s=320x180:r=25:d=${picture}`),
      ...source(`sine=r=48000:f=${200 + 99 * i}:d=${sound}`),
    ]
    const path = await files.make(`${i}-${name}`, ...film, ...args)
    const { size } = await stat(path)
    const read = () => probeFile(path, size)
    const alike = await readAlike(path, size, (): Promise<ProbeResult> => {
      asked++
      return read()
    })
    expect(alike).toEqual(await read())
  }
  expect(asked).toBe(1)

  // With `+faststart` the index stands before the frames, so halving the file takes frames and
  // leaves the index readable. Such a clip must not be answered from the first one, which is why
  // the callback runs a second time.
  const cut = await files.make(
    `cut-${name}`,
    ...["-i", join(files.path, `1-${name}`), "-c", "copy", "-movflags", "+faststart"],
  )
  await truncate(cut, Math.round((await stat(cut)).size / 2))
  await readAlike(cut, (await stat(cut)).size, async () => {
    asked++
    return probeFile(cut, 0)
  })
  expect(asked).toBe(2)
})
