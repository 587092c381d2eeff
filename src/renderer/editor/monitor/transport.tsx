import type { EditorProject } from "../project/editor-project"
import { IconButton } from "../ui/buttons/button"
import { Slider } from "../ui/fields/slider"
import { TimecodeField } from "../ui/fields/timecode-field"
import { formatTime } from "../ui/time-format"
import styles from "./transport.module.css"

/** Plays the project and moves through it. */
export function Transport(props: { project: EditorProject }) {
  const { project } = props
  const text = (time: number) => formatTime(time, project.timeFormat(), project.fps())
  return (
    <footer class={styles.transport}>
      <IconButton
        icon={project.playing() ? "pause" : "play"}
        fill
        label={project.playing() ? "Pause" : "Play"}
        disabled={project.duration() === 0}
        onClick={() => project.toggle()}
      />
      <TimecodeField
        label="Time"
        time={project.time()}
        fps={project.fps()}
        format={project.timeFormat()}
        onSeek={(time) => project.setTime(time)}
      />
      <Slider
        class={styles.scrub}
        label="Playhead"
        min={0}
        max={project.duration()}
        step={1 / project.fps()}
        value={project.time()}
        text={text(project.time())}
        onInput={(time) => project.setTime(project.snap(time))}
      />
      <time class={styles.length}>{text(project.duration())}</time>
    </footer>
  )
}
