import { createSignal } from "solid-js"
import type { EditorProject } from "../project/editor-project"
import { Icon } from "../ui/icon"
import { formatTime } from "../ui/time-format"
import { errText, notify } from "../ui/toast"
import { parseTimecode } from "../ui/typed-time"

/** Plays the project and moves through it. */
export function Transport(props: { project: EditorProject }) {
  const { project } = props
  const played = () => `${(100 * project.time()) / (project.duration() || 1)}%`
  return (
    <footer class="transport">
      <button
        type="button"
        class="primary"
        aria-label={project.playing() ? "Pause" : "Play"}
        disabled={project.duration() === 0}
        onClick={() => project.toggle()}
      >
        <Icon name={project.playing() ? "pause" : "play"} />
      </button>
      <TimeField project={project} />
      <input
        type="range"
        aria-label="Playhead"
        style={{ "--played": played() }}
        min={0}
        max={project.duration()}
        step={1 / project.fps()}
        value={project.time()}
        aria-valuetext={timeText(project, project.time())}
        onInput={({ currentTarget }) => project.setTime(project.snap(currentTarget.valueAsNumber))}
      />
      <time>{timeText(project, project.duration())}</time>
    </footer>
  )
}

/** Shows the time, and goes to the one that is typed in its place. */
function TimeField(props: { project: EditorProject }) {
  const { project } = props
  const [draft, setDraft] = createSignal<string | null>(null)
  const shown = () => timeText(project, project.time())

  function commit(): void {
    const typed = draft()
    setDraft(null)
    if (typed === null || typed.trim() === shown()) return
    const fps = project.fps()
    try {
      const frame = parseTimecode(typed, project.timeFormat(), fps, Math.round(project.time() * fps))
      project.setTime(Math.max(0, frame) / fps)
    } catch (error) {
      notify(errText(error), "error")
    }
  }

  function press(event: KeyboardEvent & { currentTarget: HTMLInputElement }): void {
    if (event.key === "Escape") setDraft(null)
    if (event.key === "Escape" || event.key === "Enter") event.currentTarget.blur()
  }

  return (
    <input
      type="text"
      aria-label="Time"
      spellcheck={false}
      value={draft() ?? shown()}
      onFocus={({ currentTarget }) => {
        setDraft(shown())
        currentTarget.select()
      }}
      onInput={({ currentTarget }) => setDraft(currentTarget.value)}
      onKeyDown={press}
      onBlur={commit}
    />
  )
}

const timeText = ({ timeFormat, fps }: EditorProject, time: number) => formatTime(time, timeFormat(), fps())
