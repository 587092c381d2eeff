import { type Accessor, createSignal, onCleanup } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { notify } from "../../ui/toast"
import type { ProgramMonitor } from "../canvas/program-monitor"
import { setEditingText } from "../view/monitor-view"

/** A text that someone writes in its place on the picture. */
export interface Writing {
  source: string
  /** What it said before. */
  before: string
}

export interface Typing {
  /** The text that is open. */
  writing: Accessor<Writing | undefined>
  /** What the picture shows of it; also until the next build has what was written. */
  typed(): { node: SceneNode; text: string } | undefined
  text: Accessor<string>
  setText(text: string): void
  /** Opens a text, and goes to where it shows if it doesn't show now. What was typed early takes the place of its words. */
  start(source: string, typedEarly?: () => string): Promise<void>
  /** Keeps what was typed. */
  finish(): void
}

const CHANGED = "This text was changed elsewhere while you typed. Yours stands now, and Undo brings the other back."

/** By then a text that was just added is drawn. */
const MOST_FRAMES = 5

export function createTyping({ project, drawn }: ProgramMonitor): Typing {
  const [writing, setWriting] = createSignal<Writing>()
  const [shown, setShown] = createSignal<{ source: string; text: string }>()
  const isDrawn = (source: string) => {
    const node = project.picture.node(source)
    return node !== undefined && drawn().boxOf(node) !== undefined
  }

  /** Goes to the text unless the picture shows it. Its first frame can still be without it. */
  async function bringIntoView(text: SceneNode, source: string): Promise<void> {
    const [from = 0] = project.picture.sceneSpan(text) ?? []
    for (const time of [project.playhead.time(), from, from + 1 / project.picture.fps()]) {
      if (time !== project.playhead.time()) project.playback.setTime(time)
      for (let frames = 0; frames < MOST_FRAMES && !isDrawn(source); frames++) await new Promise(requestAnimationFrame)
      if (isDrawn(source)) return
    }
  }

  async function start(source: string, typedEarly?: () => string): Promise<void> {
    finish()
    const text = project.picture.node(source)
    if (text?.tag !== "text") return
    await bringIntoView(text, source)
    const node = project.picture.node(source)
    if (!node || !isDrawn(source)) {
      notify("That text is not visible to edit", "error")
      return
    }
    const before = node.textContent()
    setShown({ source, text: typedEarly?.() || before })
    setWriting({ source, before })
    setEditingText(true)
  }

  function finish(): void {
    const open = writing()
    if (!open) return
    setWriting(undefined)
    setEditingText(false)
    const written = shown()
    if (!written || written.text === open.before) setShown(undefined)
    else void write(written, open.before)
  }

  async function write(written: { source: string; text: string }, before: string): Promise<void> {
    const node = project.picture.node(written.source)
    const now = node?.textContent() ?? before
    if (now !== before && now !== written.text) notify(CHANGED)
    const keyed = node?.keyed
    const result = await project.edits.write([{ kind: "set", ...written, keyed }], undefined, "Edit text")
    if (!result && shown() === written) setShown(undefined)
  }

  onCleanup(
    project.build.onMounted((_mount, now) => {
      const open = writing()
      const source = open && now(open.source)
      // The new build says it by itself. While the text is open, what is typed goes on showing.
      if (!open) setShown(undefined)
      else if (source !== undefined && source !== open.source) {
        setShown((typed) => typed && { ...typed, source })
        setWriting({ ...open, source })
      }
    }),
  )
  onCleanup(finish)

  return {
    writing,
    typed() {
      const typed = shown()
      const node = typed && project.picture.node(typed.source)
      return node && { node, text: typed.text }
    },
    text: () => shown()?.text ?? "",
    setText: (text) => void setShown((typed) => typed && { ...typed, text }),
    start,
    finish,
  }
}
