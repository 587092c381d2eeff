import { type Accessor, createMemo, Index, type JSX, Show } from "solid-js"
import { MASTER } from "../../host/sound/preview-mix"
import { FADER_MIN_DB, levelText } from "../lanes/mix/fader"
import { isSwitchedOn, laneName, switched } from "../lanes/state/lane-state"
import type { Lane } from "../lanes/tracks"
import type { EditorProject } from "../project/editor-project"
import { LetterButton } from "../ui/buttons/letter-button"
import { HotNumber } from "../ui/fields/numbers/hot-number"
import { Empty } from "../ui/notices/empty"
import { Fader } from "./fader"
import { type LevelControl, laneLevel, mixLevel } from "./levels"
import styles from "./mixer.module.css"
import { PanKnob } from "./pan-knob"
import { StripMeter } from "./strip-meter"

/** A lane's mute, which its clips have in the source. */
export interface LaneMute {
  isMuted(lane: Lane): boolean
  /** Nothing on it sounds, or a lock holds what does. */
  isFixed(lane: Lane): boolean
  toggle(lane: Lane): unknown
}

interface MixerProps {
  project: EditorProject
  mute: LaneMute
}

/** A strip for each audio lane of the scene, and one for its whole mix. */
export function Mixer(props: MixerProps) {
  const { project } = props
  return (
    <Show when={Boolean(project.picture.scene())} fallback={<Empty>Open a scene to mix it.</Empty>}>
      <div
        class={styles.mixer}
        // It scrolls by itself, and not the timeline that it stands in for.
        on:wheel={(event) => event.stopPropagation()}
      >
        {/* By place: lanes are made anew with each change, and a control that is held stays under the pointer. */}
        <Index each={project.timeline.audioLanes()}>{(lane) => <LaneStrip {...props} lane={lane} />}</Index>
        <Strip project={project} name="Mix" point={MASTER} volume={mixLevel(project)} title={<b>Mix</b>} />
      </div>
    </Show>
  )
}

function LaneStrip(props: MixerProps & { lane: Accessor<Lane> }) {
  const { project, mute, lane } = props
  const id = () => lane().id
  const pan = laneLevel(project, lane, "pan")
  const isMuted = createMemo(() => mute.isMuted(lane()))
  const isFixed = createMemo(() => mute.isFixed(lane()))
  const isSolo = () => isSwitchedOn(project.view.tracks(), id(), "solo")
  const name = () => laneName(project.view.tracks(), lane())
  return (
    <Strip
      project={project}
      name={`${id()} ${name()}`}
      point={id()}
      volume={laneLevel(project, lane, "volume")}
      controlName={id()}
      title={
        <>
          <b>{id()}</b> {name()}
        </>
      }
    >
      <div class={styles.pan}>
        <PanKnob control={pan} label={`${id()} pan`} />
        <LevelNumber control={pan} label={`${id()} pan value`} step={1} />
      </div>
      <div class={styles.buttons}>
        <LetterButton
          letter="M"
          pressed={isMuted()}
          disabled={isFixed()}
          title={isMuted() ? `Unmute ${id()}` : `Mute ${id()}: writes muted on its clips, so export changes too`}
          press={() => mute.toggle(lane())}
        />
        <LetterButton
          letter="S"
          pressed={isSolo()}
          title={isSolo() ? `Stop soloing ${id()}` : `Solo ${id()}: changes what you hear here, never the export`}
          press={() => project.view.setLane(id(), switched("solo", !isSolo()))}
        />
      </div>
    </Strip>
  )
}

interface StripProps {
  project: EditorProject
  name: string
  /** What its controls are called by, where that isn't the whole name. */
  controlName?: string
  title: JSX.Element
  /** What its meter listens to. */
  point: string
  volume: LevelControl
  /** What stands above the fader. */
  children?: JSX.Element
}

function Strip(props: StripProps) {
  const label = () => `${props.controlName ?? props.name} volume`
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset lays its parts out in its own way.
    <div class={styles.strip} role="group" aria-label={props.name}>
      <div class={styles.top}>{props.children}</div>
      <div class={styles.body}>
        <Fader control={props.volume} label={label()} />
        <StripMeter project={props.project} point={props.point} />
      </div>
      <LevelNumber control={props.volume} label={`${label()} value`} step={0.1} text={levelText} />
      <div class={styles.name} data-tip={props.name}>
        {props.title}
      </div>
    </div>
  )
}

function LevelNumber(props: { control: LevelControl; label: string; step: number; text?: (value: number) => string }) {
  const { value, refusal, begin } = props.control
  return (
    <HotNumber
      class={styles.number}
      label={props.label}
      value={Number.isFinite(value()) ? value() : FADER_MIN_DB}
      text={props.text?.(value())}
      begin={begin}
      step={props.step}
      refusal={refusal()}
    />
  )
}
