/*
 * Lists facts about the picked clip or file, and below them facts about the scene that is showing,
 * down to the clip playing on each lane. The picked item comes from createInspection, and its
 * times come from its span in the scene when it has one. Values are read inside functions and
 * memos, so Solid brings a fact up to date when the selection, the project or the playhead
 * changes.
 */
import { createMemo, For, Show } from "solid-js"
import { frameSize } from "../../../../runtime/scene/frame-size"
import type { SceneNode } from "../../../../runtime/scene/node"
import { fpsLabel } from "../../../../shared/frame-rate"
import { displayName } from "../../elements/names"
import type { Lane } from "../../lanes/tracks"
import type { EditorProject } from "../../project/editor-project"
import { createInspection, type Inspected } from "../../project/library/inspected"
import { Fact, Facts, SentenceFact } from "../../ui/lists/facts"
import { Empty } from "../../ui/notices/empty"
import { formatTime } from "../../ui/times/time-format"

/** What is picked, and what plays now. */
export function InfoPanel(props: { project: EditorProject }) {
  const { project } = props
  const { item, probe, facts } = createInspection(project)
  // Both undefined and 0 come back unformatted, and the Duration fact turns either into no value.
  const timecode = (time: number | undefined) => time && formatTime(time, "timecode", project.picture.fps())
  // Empty parts are dropped first, so a file with a size but no frame rate gets no stray comma.
  const joined = (separator: string, ...parts: string[]) => parts.filter(Boolean).join(separator)
  const span = ({ node }: Inspected) => {
    // The result is dropped: the call is here for what it tracks, so that the span is asked for
    // again when timing changes.
    project.picture.timing()
    return node && project.picture.sceneSpan(node)
  }
  const length = (item: Inspected) => {
    const [start, end] = span(item) ?? []
    // A clip with a span from 2 to 5 is 3 long, whatever its file holds. Without a span the
    // probe's duration counts, then the one kept with the asset.
    return end === undefined ? (probe()?.duration ?? item.asset?.probed?.duration) : end - start!
  }

  return (
    <>
      <Show when={item()} fallback={<Empty>Select a clip or a file to see it here.</Empty>}>
        {(item) => (
          <Facts title={item().name}>
            <Fact label="Type" value={item().node?.tag ?? item().asset?.kind} />
            <SentenceFact label="Problem" value={probe()?.damage?.reason} />
            <Fact label="Video" value={joined(", ", facts().frameRate, facts().size)} />
            <Fact label="Codec" value={facts().videoCodec} />
            <Fact label="Audio" value={joined(" - ", facts().audio, facts().audioCodec)} />
            <Fact label="Duration" value={timecode(length(item())) || undefined} />
            <Show when={span(item())}>
              {(span) => (
                <For each={["Start", "End"]}>
                  {(label, i) => (
                    <Fact label={label} value={formatTime(span()[i()]!, "timecode", project.picture.fps())} />
                  )}
                </For>
              )}
            </Show>
          </Facts>
        )}
      </Show>
      <Show when={project.picture.scene()} keyed>
        {(scene) => <SceneFacts project={project} scene={scene} />}
      </Show>
    </>
  )
}

/**
 * The Show around it is keyed and builds this anew for another scene, so `scene` can be taken out
 * of the props once.
 */
function SceneFacts(props: { project: EditorProject; scene: SceneNode }) {
  const { project, scene } = props
  const settings = () => {
    // Following comes before the reading, here and in `name`, so that a change to the scene runs
    // the function again.
    project.picture.follow(scene)
    const { width, height } = frameSize(scene)
    return `${width} x ${height} - ${fpsLabel(project.picture.fps())} fps`
  }
  const name = () => {
    project.picture.follow(scene)
    return displayName(scene)
  }
  // As they lie on the timeline, the highest picture on top.
  const lanes = createMemo(() => {
    // toReversed makes a copy; reverse would turn the timeline's own array over. Before there is a
    // view, no lanes are listed.
    const tracks = project.timeline.view()?.tracks()
    return tracks ? [...tracks.video.toReversed(), ...tracks.audio] : []
  })
  return (
    <Facts title={name()}>
      <Fact label="Settings" value={settings()} />
      <Fact label="Playhead" value={formatTime(project.playhead.time(), "timecode", project.picture.fps())} />
      <For each={lanes()}>{(lane) => <LaneFact project={project} lane={lane} />}</For>
    </Facts>
  )
}

/** Which clip of a lane plays now. */
function LaneFact(props: { project: EditorProject; lane: Lane }) {
  const { project, lane } = props
  // The playhead moves far more often than the clip under it changes, so the memo spares `name`
  // from running until another node is found.
  const playing = createMemo(() => {
    const now = project.playhead.time()
    // The end is exclusive: of clips 0 to 2 and 2 to 4, time 2 finds only the second. In a gap
    // nothing is found and the lane has no value.
    return lane.clips.find(({ start, end }) => start <= now && now < end)?.node
  })
  const name = () => {
    const node = playing()
    if (!node) return undefined
    project.picture.follow(node)
    return displayName(node)
  }
  return <Fact label={lane.id} value={name()} />
}
