/*
 * Runs real ffmpeg to make PNGs above and below a byte limit, then checks which ones lightCopies
 * replaces and which it hands back untouched.
 */
import { expect, test } from "vitest"
import { ffmpeg } from "../media/ffmpeg"
import { lightCopies } from "./light-copies"

const MIB = 1024 * 1024
const { signal } = new AbortController()

/** Fine grain all over, as cameras make it: nothing that a PNG could pack well. */
const grain = (size: string) => {
  const picture = `gradients=s=${size}:c0=0x886644:c1=0x224466:d=1,format=yuv444p,noise=alls=6:allf=t`
  return ffmpeg(["-f", "lavfi", "-i", picture, "-frames:v", "1", "-f", "image2pipe", "-c:v", "png", "pipe:1"])
}

const sizeOf = (png: Uint8Array) => {
  const { buffer, byteOffset } = png
  // A PNG keeps width and height as big-endian 32-bit numbers at bytes 16 and 20. Adding
  // byteOffset matters because a Buffer may be a view into a larger ArrayBuffer.
  const header = new DataView(buffer, byteOffset + 16, 8)
  return [header.getUint32(0), header.getUint32(4)]
}

test("a sheet of footage that is too large to send comes as a copy that is not; a small picture comes as it is", async () => {
  const [large, small] = [await grain("1920x1080"), await grain("160x90")]
  expect(large.length).toBeGreaterThan(MIB)
  const [copy, same] = await lightCopies([{ png: large, path: "/a.png" }, { png: small }], MIB, signal)
  expect(copy?.path).toBe("/a.png")
  expect(copy?.png.length).toBeLessThanOrEqual(MIB)
  expect(sizeOf(copy?.png ?? large)[0]).toBeGreaterThanOrEqual(1100)
  expect(same?.png).toBe(small)
})

test("what is no picture stays as it is", async () => {
  // One byte over the limit, so a copy is tried; no size yields one, and the original object comes
  // back.
  const png = new Uint8Array(MIB + 1)
  const [same] = await lightCopies([{ png }], MIB, signal)
  expect(same?.png).toBe(png)
})
