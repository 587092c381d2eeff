// A window that opens with a film shows its picture before all that stands around it: to make both at once would take
// twice as long until there is something to see.

import { createSignal } from "solid-js"
import type { EditorProject } from "../editor-project"
import { completePicture } from "./complete-picture"

/** A film that takes longer, or doesn't run, holds up nothing. */
const LONGEST_MS = 500

const [isComing, setComing] = createSignal(false)

/** Whether the window's first film has yet to show itself. */
export const filmIsComing = isComing

export async function putFilmFirst(open: EditorProject): Promise<void> {
  setComing(true)
  await Promise.race([isShown(open), new Promise((late) => setTimeout(late, LONGEST_MS))])
  setComing(false)
}

async function isShown({ build, picture, playhead }: EditorProject): Promise<void> {
  const mount = await new Promise<Parameters<typeof completePicture>[0]>((resolve) => {
    const stop = build.onMounted((mount) => {
      stop()
      resolve(mount)
    })
  })
  const scene = picture.scene()
  if (scene) await completePicture(mount, scene, playhead.time)
  // It is drawn in the next frame.
  await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)))
}
