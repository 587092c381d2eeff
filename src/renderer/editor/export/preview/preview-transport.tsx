/*
 * Puts playback and range controls under the export preview, all working on one program clock made
 * from the project. The two timecode fields and the scrub bar read that clock and write to it: one
 * field moves the playhead, the other moves the end of the marked range. The buttons run editor
 * commands by name, so they act through the command system and not through the clock.
 */
import { For } from "solid-js"
import { clamp } from "../../../../shared/numbers"
import { CommandButton } from "../../commands/command-button"
import { createProgramClock } from "../../monitor/footer/program-clock"
import { markedRange } from "../../monitor/marks/marks"
import { Scrub } from "../../monitor/time-bar/scrub"
import type { EditorProject } from "../../project/editor-project"
import { oneStop } from "../../ui/buttons/one-stop"
import { TimecodeField } from "../../ui/fields/numbers/timecode-field"
import type { IconName } from "../../ui/icon"
import styles from "./preview-transport.module.css"

/**
 * The order here is the order in the toolbar. The icon of play.toggle is the one at rest; it
 * becomes "pause" while the scene plays.
 */
const BUTTONS: readonly (readonly [command: string, icon: IconName])[] = [
  ["marks.in", "markIn"],
  ["marks.out", "markOut"],
  ["marks.goIn", "goIn"],
  ["play.prevFrame", "stepBack"],
  ["play.toggle", "play"],
  ["play.nextFrame", "stepForward"],
  ["marks.goOut", "goOut"],
]

/** Plays the scene, and marks the part of it that is exported. */
export function PreviewTransport(props: { project: EditorProject }) {
  const { project } = props
  const clock = createProgramClock(project)
  /** The range begins where it did. */
  function setSpan(seconds: number): void {
    const { start } = markedRange(clock.marks(), clock.duration())
    // The range keeps at least one frame and ends no later than the scene. From a start of 2 s at
    // 25 fps in a scene of 10 s, a typed 0 ends at 2.04 and a typed 20 ends at 10.
    const end = clamp(start + seconds, start + 1 / clock.fps(), clock.duration())
    // The other marks are carried over as they are, so typing a length does not set an in point.
    clock.setMarks({ ...clock.marks(), out: end }, true)
  }
  // The command is compared first, so buttons other than play never depend on the playing state.
  const isPlaying = (command: string) => command === "play.toggle" && project.playhead.playing()
  return (
    <footer class={styles.transport}>
      <header>
        <TimecodeField
          label="Playhead"
          tip="Playhead"
          time={clock.time()}
          fps={clock.fps()}
          format={clock.format()}
          onSeek={clock.setTime}
        />
        <TimecodeField
          label="Duration of the range"
          tip="Duration of the range that will be exported"
          time={clock.span()}
          fps={clock.fps()}
          format={clock.format()}
          onSeek={setSpan}
        />
      </header>
      <Scrub clock={{ ...clock, label: "Export preview playhead", flags: () => [] }} />
      <div ref={oneStop} role="toolbar" aria-label="Preview controls">
        <For each={BUTTONS}>
          {([command, icon]) => (
            <CommandButton
              command={command}
              icon={isPlaying(command) ? "pause" : icon}
              iconSize={command === "play.toggle" ? 20 : 18}
              fill={command === "play.toggle" && !isPlaying(command)}
            />
          )}
        </For>
      </div>
    </footer>
  )
}
