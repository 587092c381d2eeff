import type { Point } from "../../../../runtime/draw/matrix"
import { frameSize } from "../../../../runtime/scene/frame-size"
import { STILL_SECONDS } from "../../../../shared/media/assets"
import { clamp, round } from "../../../../shared/numbers"
import { pendingAddress } from "../../../../shared/source/address"
import type { Props } from "../../../../shared/source/edits"
import type { EditorProject } from "../../project/editor-project"
import { catchTyping } from "../../ui/fields/text/early-typing"
import { sceneToFill } from "../new-layer"
import { topSpot } from "../top-spot"

/** Adds a text at a time and a place of the picture, and starts typing in it. Without them it is the playhead and the middle. */
export async function insertText(
  project: EditorProject,
  { time, at }: { time?: number; at?: Point } = {},
): Promise<void> {
  const into = sceneToFill(project.picture)
  if (!into) return
  const start = time ?? project.picture.snap(project.playhead.time())
  const source = pendingAddress()
  const { width, height } = frameSize(into.scene)
  const span = { start: round(start), end: round(start + STILL_SECONDS) }
  const spot = topSpot(project.timeline, span)
  const props = { ...span, ...newTextProps(width, height, at) }
  const early = catchTyping()
  // The press that asked for the text would go on to give the focus to what was pressed.
  const keepFocus = (event: MouseEvent) => event.preventDefault()
  addEventListener("mousedown", keepFocus, { capture: true })
  try {
    const result = await project.edits.write(
      [{ kind: "insert", parent: into.parent, ...spot, tag: "text", props, text: "Text", source }],
      undefined,
      "Insert text",
    )
    const text = result?.ids[source]
    if (!text) return
    project.selection.select(text)
    void project.timeline.view()?.showSelected()
    if (await isShown(project, text)) await project.canvas()?.editText(text, early.text)
  } finally {
    removeEventListener("mousedown", keepFocus, { capture: true })
    early.end()
  }
}

const LONGEST_BUILD_MS = 2000

/** Waits for the picture to have the element; false when that takes too long. */
function isShown({ picture, build }: EditorProject, source: string): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (isThere: boolean) => {
      stop()
      clearTimeout(waiting)
      resolve(isThere)
    }
    const look = () => picture.node(source) && end(true)
    const stop = build.onMounted(look)
    const waiting = setTimeout(() => end(false), LONGEST_BUILD_MS)
    look()
  })
}

/** Large enough to read, on a frame of any size. */
const titleSize = (width: number, height: number) => Math.max(8, Math.round((100 * Math.min(width, height)) / 1080))

/** A new text begins at the point, or stands across the middle of the frame. */
export function newTextProps(width: number, height: number, at?: Point): Props {
  const fontSize = titleSize(width, height)
  const look = { fontSize, color: "#ffffff" }
  if (!at) {
    const line = Math.round(0.8 * width)
    const place = { x: Math.round((width - line) / 2), y: Math.round(height / 2 - fontSize / 2) }
    return { ...place, width: line, textAlign: "center", ...look }
  }
  return {
    x: Math.round(clamp(at.x, 0, Math.max(0, width - 2.2 * fontSize))),
    // The point is where the letters stand.
    y: Math.round(clamp(at.y - 0.8 * fontSize, 0, Math.max(0, height - 1.2 * fontSize))),
    ...look,
  }
}
