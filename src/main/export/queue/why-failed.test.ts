/*
 * Feeds `whyFailed` errors from ffmpeg, from the system and from the app, and checks the reason it
 * attaches. The order of its checks matters: a full disk is recognized before an encoder error is
 * taken as such.
 */
import { expect, test } from "vitest"
import { Failure } from "../../../shared/failure"
import { partialPath } from "../target"
import { EncoderFailed, whyFailed } from "./why-failed"

/**
 * Shaped like Node's own errors, whose `code` and `path` are what gets read.
 */
const system = (code: string, path: string) =>
  Object.assign(new Error(`${code}: refused, mkdir '${path}'`), { code, path })

// A refused device stays an encoder failure, because the message doesn't name the partial file.
test.each([
  [new EncoderFailed("Unknown encoder 'libx265'"), { why: "encoder", reason: "Unknown encoder 'libx265'" }],
  [new EncoderFailed("/dev/dri/renderD128: Permission denied"), { why: "encoder", reason: expect.any(String) }],
  [new EncoderFailed("av_interleaved_write_frame(): No space left on device"), { why: "disk" }],
  [system("EPERM", "/System/x"), { why: "forbidden", path: "/System/x" }],
  [system("ENOENT", "/films"), { why: "no-folder", path: "/films" }],
  [new Failure("failed", "Reworded.", { doesNotCompile: true }), { why: "source" }],
  [new Error("Scene is gone"), undefined],
])("%s has a reason that people can act on", (error, failure) => {
  expect(whyFailed(error, "/films/a.mp4").failure).toEqual(failure)
})

test("a folder that can't be written is named, and not what ffmpeg writes there", () => {
  // The folder's name holds a colon and a space, so cutting ffmpeg's message at ": " would give
  // the wrong path.
  const target = "/films/Act 1: Cold/a.mp4"
  const refused = new EncoderFailed(`[out#0/mp4 @ 0x5] Error opening output ${partialPath(target)}: Permission denied`)
  expect(whyFailed(refused, target)).toEqual({
    error: "Pelmor may not write to /films/Act 1: Cold. Choose a folder you own, then export again.",
    failure: { why: "forbidden", path: "/films/Act 1: Cold" },
  })
})
