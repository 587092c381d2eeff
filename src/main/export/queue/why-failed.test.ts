import { expect, test } from "vitest"
import { Failure } from "../../../shared/failure"
import { EncoderFailed, whyFailed } from "./why-failed"

const system = (code: string, path: string) =>
  Object.assign(new Error(`${code}: refused, mkdir '${path}'`), { code, path })

test.each([
  [new EncoderFailed("Unknown encoder 'libx265'"), { why: "encoder", reason: "Unknown encoder 'libx265'" }],
  [new EncoderFailed("/System/.x.mov.partial: Operation not permitted"), { why: "forbidden", path: "/System" }],
  [new EncoderFailed("av_interleaved_write_frame(): No space left on device"), { why: "disk" }],
  [system("EPERM", "/System/x"), { why: "forbidden", path: "/System/x" }],
  [system("ENOENT", "/films"), { why: "no-folder", path: "/films" }],
  [new Failure("failed", "Reworded.", { doesNotCompile: true }), { why: "source" }],
  [new Error("Scene is gone"), undefined],
])("%s has a reason that people can act on", (error, failure) => {
  expect(whyFailed(error, "/films/a.mp4").failure).toEqual(failure)
})
