import { createSignal, onCleanup } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { sceneInWords } from "../../../../shared/chat/scene-in-words"
import { counted } from "../../../../shared/numbers"
import { type NarrationEnd, narrationEndSentence } from "../../../plan/narration-end"
import type { EditorProject } from "../../project/editor-project"
import { perProject } from "../../project/per-project"
import { createStored } from "../../ui/stored"
import { errText, notify } from "../../ui/toast"
import { type LeftCut, leftCuts, unfitted } from "./cut-to-beats"
import { cutsWithNarration, endOfNarration, placeNarration } from "./narration-clip"
import { clock, movedNote, type Run } from "./narration-time"
import { createScriptFile } from "./script-file"

export type Script = ReturnType<typeof createScript>

/** The project's narration script: its words, its voice, and its place in the film. */
export const scriptOf = perProject(createScript)

const GUESSES_SHOWN = 3

function createScript(project: EditorProject) {
  const { id, main } = project
  const file = createScriptFile(project)
  const [exists, setExists] = createSignal(false)
  const [run, setRun] = createSignal<Run | null>(null)
  /** Why the last voicing ended without a narration: a notice is gone before whoever went away is back. */
  const [failure, setFailure] = createSignal<string>()
  /** The last reading took longer than the one before, which may have outgrown the film. */
  const [isLonger, setLonger] = createStored<boolean>(
    `pelmor:longer-narration:${id}`,
    false,
    (value) => typeof value === "boolean",
  )
  const [left, setLeft] = createStored<LeftCut[]>(`pelmor:left-cuts:${id}`, [], (value) => Array.isArray(value))
  /** It was asked for here, and goes on until the narration is in the film. */
  let isVoicing = false
  /** Panels that show it. */
  let shown = 0

  const isOurs = (project: string) => project === id
  const look = async () => setExists(await main.invoke("project:script-exists", id).catch(() => false))
  void look()
  const stops = [
    main.on("project:script-changed", (project) => {
      if (!isOurs(project)) return
      void look()
      if (shown > 0) void file.load()
    }),
    // The film may have got or lost the narration.
    main.on("project:changed", (project) => isOurs(project) && shown > 0 && void file.load()),
    main.on("project:script-progress", (project, done, total) => {
      if (!isOurs(project)) return
      if (done !== null && total !== null) setRun({ done, total })
      else if (!isVoicing) setRun(null)
    }),
  ]
  onCleanup(() => {
    for (const stop of stops) stop()
  })

  const place = () => placeNarration(project.picture, project.edits, file.state())

  async function voice(): Promise<void> {
    isVoicing = true
    setRun({ done: 0, total: 0 })
    setFailure()
    try {
      // What is read is what stands here.
      if (!(await file.save())) return
      const was = cutsWithNarration(project.picture, file.state())
      const lasted = file.state()?.narration?.duration
      const voiced = await main.invoke("project:script-voice", id)
      // Before there was a narration, no film was cut to it.
      if (lasted !== undefined && voiced.duration !== lasted) setLonger(voiced.duration > lasted)
      if (was) {
        const { cuts, timeOf } = was
        const beats = voiced.beats.map(({ index, start, moved }) => {
          const now = timeOf(start)
          return { index, start: now, moved: now - timeOf(start - moved) }
        })
        setLeft(leftCuts(cuts, beats, unfitted(left(), cuts)))
      }
      await file.load()
      notify(await summary(voiced))
    } catch (error) {
      const isCanceled = (error as { code?: string }).code === "canceled"
      if (isCanceled) notify("The script was not voiced. What was downloaded and read is kept for the next time.")
      else {
        setFailure(`The script could not be voiced: ${errText(error)}`)
        notify(failure()!, "error")
      }
    } finally {
      isVoicing = false
      setRun(null)
    }
  }

  async function summary(voiced: Awaited<ReturnType<typeof main.invoke<"project:script-voice">>>): Promise<string> {
    const { read, duration, approximated } = voiced
    const { length: count } = read
    const done = count === 0 ? "Joined the narration" : `Voiced ${counted(count, "beat")}`
    const scene = file.state()?.narration?.placed === false ? await place() : undefined
    return [
      `${done}: ${clock(duration)} in all.`,
      ...(scene ? [`It plays in ${scene} from the start.`] : []),
      ...(approximated.length > 0 ? [`Check how it says ${approximated.slice(0, GUESSES_SHOWN).join(", ")}.`] : []),
    ].join(" ")
  }

  return {
    ...file,
    /** Whether the project has one, also while no panel shows it. */
    isThere: () => exists() || file.exists(),
    run,
    /** Until it is voiced, here or by an agent. */
    failure: () => (file.state()?.stale ? failure() : undefined),
    voice,
    /** Has the film play the narration. */
    place,
    /** What was cut to beats that begin elsewhere now, until it fits them again. */
    misfit(): { note: string; request: string } | null {
      if (left().length === 0 && !isLonger()) return null
      project.picture.shape()
      project.picture.timing()
      project.picture.content()
      const now = cutsWithNarration(project.picture, file.state())
      const cuts = unfitted(left(), now?.cuts ?? [])
      const end = isLonger() ? endOfNarration(project.picture) : undefined
      const note = [movedNote(cuts), end && narrationEndSentence(end)].filter(Boolean).join(" ")
      return note ? { note, request: fitRequest(cuts, now!.scene, end) } : null
    },
    /** The cut is good as it is. */
    keepCut() {
      setLeft([])
      setLonger(false)
    },
    /** Follows the file, until the operation that it gives is called. */
    follow(): () => void {
      shown++
      void file.load()
      const focused = () => void file.load()
      addEventListener("focus", focused)
      return () => {
        shown--
        removeEventListener("focus", focused)
        void file.leave()
      }
    },
  }
}

function fitRequest(cuts: readonly LeftCut[], { id, props }: SceneNode, end?: NarrationEnd): string {
  const lines = cuts.map(
    ({ beat, time, by }) =>
      `- beat ${beat + 1}: the cut at ${time.toFixed(2)} s belongs to ${(time + by).toFixed(2)} s`,
  )
  return [
    `The narration was voiced anew, and the cut${id ? ` of the scene ${sceneInWords(id, props.name)}` : ""} no longer fits it. Fit the cut to the narration, and leave the narration as it is:`,
    ...new Set(lines),
    ...(end
      ? [`- the end: ${narrationEndSentence(end)} Let sound and picture go on until ${end.end.toFixed(2)} s`]
      : []),
  ].join("\n")
}
