// Lottie files as the app draws them.

import { node } from "../../../runtime/scene/test-tree"
import { type LottieClip, openLottie } from "../../host/lottie/clip"
import { FILES } from "../../host/lottie/test-files"
import type { Entry } from "../entry"

/**
 * Opened clips by file name. Entries fill it while they prepare, and their media functions, which
 * can't wait, read from it.
 */
const clips = new Map<string, LottieClip>()

/**
 * Without a time the page draws at 1 s. A time of 0 is kept, since only a missing one is replaced.
 */
function animation(name: string, file: string, time?: number): Entry {
  return {
    name,
    time,
    nodes: () => [node("lottie", { src: file, x: 40, y: 35, width: 400, height: 200, fill: "#4a5568" })],
    prepare: async () => {
      const url = `data:application/json,${encodeURIComponent(FILES[file]!)}`
      // The key has to be the src of the node, as that is all the media functions get to look a
      // clip up by. Two entries share "sliding.json", and the later one replaces the clip with an
      // equal one.
      clips.set(file, await openLottie({ abs: url, url }))
    },
    media: {
      info: (src) => clips.get(src)?.facts,
      lottie: (src, _node, at, width, height) => clips.get(src)?.frame(at, width, height, "exact") ?? null,
    },
  }
}

export const lottie: Entry[] = [
  animation("sliding, at its start", "sliding.json", 0),
  animation("sliding, after a second", "sliding.json"),
  animation("masked", "masked.json"),
  animation("titled", "titled.json"),
]
