import { expect, test } from "vitest"
import { about, diskRefusal, toldPlainly } from "./disk-errors"

test.each([
  ["ENOSPC: no space left on device, write", "/film/index.tsx", "The disk of /film is full. Make room"],
  [
    "ENOSPC: no space left on device, mkdir '/film/.pelmor/versions/objects/bd'",
    undefined,
    "The disk of /film is full",
  ],
  ["ENOSPC: no space left on device, write", undefined, "The disk is full."],
  ["EROFS: read-only file system, open '/film/.dstmp-a'", undefined, "The disk of /film is read-only. Unlock it"],
  ["ffmpeg: Could not write header: No space left on device --", "/film/exports/a.mp4", "The disk of /film/exports is"],
  ["ENOSPC: System limit for number of file watchers reached, watch '/film'", undefined, undefined],
  ["ENOENT: no such file or directory, open '/film/index.tsx'", undefined, undefined],
])("%s (%s)", (message, path, sentence) => {
  if (sentence) expect(diskRefusal(message, path)).toContain(sentence)
  else expect(diskRefusal(message, path)).toBeUndefined()
})

test("who may not write reads of the file that was asked for", () => {
  const temp = "/film/.dstmp-words.srt.0a1b2c3d-7-1"
  const refused = Object.assign(new Error(`EACCES: permission denied, open '${temp}'`), {
    ...{ code: "EACCES", syscall: "open", path: temp },
  })
  expect(toldPlainly(about("/film/words.srt", refused, temp))).toMatchObject({
    message: "Pelmor is not allowed to use /film/words.srt.",
  })
})
