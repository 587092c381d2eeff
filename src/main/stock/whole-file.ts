import { Failure } from "../../shared/failure"
import type { ProbeResult } from "../../shared/media/probe"
import { ffmpeg } from "../media/ffmpeg"

// A server may hang up in the middle without a word, or have no more itself. What came so far often plays.

/** Libraries and sites round the lengths that they tell. */
const LEAST_SHARE = 0.9

/** Refuses a part of a film or sound. Its own header tells how long it should be, and so may who lists it. */
export function requireWhole({ damage, duration = 0 }: ProbeResult, toldS: unknown): void {
  const told = typeof toldS === "number" ? toldS : 0
  if (damage || duration < LEAST_SHARE * told) throw partial()
}

/** Refuses a part of a picture, which shows only when all of it is read. */
export async function requireWholePicture(path: string, signal?: AbortSignal): Promise<void> {
  const strictly = ["-xerror", "-err_detect", "explode", "-i", path, "-f", "null", "-"]
  await ffmpeg(strictly, { signal }).catch(() => {
    throw partial()
  })
}

const partial = () =>
  new Failure("unavailable", "Only a part of the file arrived. Try once more, then choose another one.")
