import { For } from "solid-js"
import { CommandButton } from "../../commands/command-button"
import { createProgramClock } from "../../monitor/footer/program-clock"
import { Scrub } from "../../monitor/time-bar/scrub"
import type { EditorProject } from "../../project/editor-project"
import { timeFormat } from "../../project/playback/preferences"
import type { IconName } from "../../ui/icon"
import { formatTime } from "../../ui/times/time-format"
import styles from "./preview-transport.module.css"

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
  const text = (time: number) => formatTime(time, timeFormat(), project.fps())
  const isPlaying = (command: string) => command === "play.toggle" && project.playing()
  return (
    <footer class={styles.transport}>
      <header>
        <time data-tip="Playhead">{text(project.time())}</time>
        <time data-tip="Duration of the range that will be exported">{text(clock.span())}</time>
      </header>
      <Scrub clock={{ ...clock, label: "Export preview playhead", flags: () => [] }} />
      <div role="toolbar" aria-label="Preview controls">
        <For each={BUTTONS}>
          {([command, icon]) => (
            <CommandButton
              command={command}
              icon={isPlaying(command) ? "pause" : icon}
              iconSize={command === "play.toggle" ? 20 : 18}
            />
          )}
        </For>
      </div>
    </footer>
  )
}
