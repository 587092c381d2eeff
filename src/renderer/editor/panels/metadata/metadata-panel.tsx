/*
 * Shows what is known of the inspected item and lets the user write notes on a file of the
 * project's own. The facts come from one inspection of the project: its probe is preferred for
 * duration and size, and what the asset itself holds fills in. Notes take the other direction: a
 * text box sends its value to the main process on blur, and the box shows whatever the library
 * holds for that path.
 */
import { For, Show } from "solid-js"
import { parseAddress } from "../../../../shared/media/src-name"
import { formatBytes } from "../../elements/media-facts"
import type { EditorProject } from "../../project/editor-project"
import { createInspection } from "../../project/library/inspected"
import { TextBox } from "../../ui/fields/text/text-box"
import { Fact, FactLine, Facts, PathFact } from "../../ui/lists/facts"
import { Empty } from "../../ui/notices/empty"
import { formatTime } from "../../ui/times/time-format"
import { attempt } from "../../ui/toast"

/**
 * Each name is both the label and the key under which the note is saved, so renaming one would
 * leave its earlier notes unshown.
 */
const LOG_FIELDS = ["Description", "Scene", "Shot", "Log Note", "Comment", "Tape Name", "Client", "Camera Angle"]

/** All that is known of the file that is picked or that a clip plays, and what people noted of it. */
export function MetadataPanel(props: { project: EditorProject }) {
  // Read once, so the panel stays with the project it was made with.
  const { project } = props
  const { item, probe, facts } = createInspection(project)
  const asset = () => item()?.asset
  // Empty parts are dropped first, so a missing codec leaves no dangling dash: "1920x1080" and ""
  // give "1920x1080".
  const joined = (...parts: string[]) => parts.filter(Boolean).join(" - ")
  // Only a missing duration falls through to the next source; one of 0 is kept and formatted.
  const duration = () => {
    const seconds = probe()?.duration ?? asset()?.probed?.duration
    return seconds === undefined ? undefined : formatTime(seconds, "timecode", project.picture.fps())
  }
  // Only the project's own list of files has room for notes.
  const logged = () => (asset() && !parseAddress(asset()!.path) ? asset()!.path : undefined)

  // The log fields are keyed by path, so picking another file builds new boxes, and each box keeps
  // the path it was made for.
  return (
    <Show when={item()} fallback={<Empty>Select a clip to view its metadata.</Empty>}>
      {(item) => (
        <>
          <Facts title={`Clip: ${item().name}`}>
            <Fact label="Media Type" value={asset()?.kind ?? item().node?.tag} />
            <Fact label="Frame Rate" value={facts().frameRate} />
            <Fact label="Media Duration" value={duration()} />
            <Fact label="Video Info" value={joined(facts().size, facts().videoCodec)} />
            <Fact label="Audio Info" value={joined(facts().audio, facts().audioCodec)} />
            <Show when={logged()} keyed>
              {(path) => (
                <For each={LOG_FIELDS}>{(field) => <LogField project={project} path={path} field={field} />}</For>
              )}
            </Show>
          </Facts>
          <Show when={asset()?.rights}>
            {(rights) => (
              <Facts title="Rights">
                <Fact label="License" value={rights().license} />
                <Fact label="Creator" value={rights().creator} />
                <Fact label="Provider" value={rights().provider} />
                <Fact label="Source" value={rights().sourceUrl} />
              </Facts>
            )}
          </Show>
          <Show when={item().src}>
            <Facts title="File">
              <PathFact label="File Path" path={asset()?.source ?? probe()?.path} />
              <PathFact label="Library Path" path={asset()?.path} />
              <Fact label="Format" value={facts().format} />
              <Fact label="File Size" value={formatBytes(probe()?.size ?? asset()?.size)} />
              <Fact label="Bitrate" value={facts().bitrate} />
            </Facts>
          </Show>
        </>
      )}
    </Show>
  )
}

function LogField(props: { project: EditorProject; path: string; field: string }) {
  const { id, main, libraries } = props.project
  // Read anew at each call, so the checks below compare with the note as it is now. A missing note
  // counts as empty text.
  const saved = () => libraries.own.asset(props.path)?.log?.[props.field] ?? ""
  return (
    <FactLine label={props.field}>
      <TextBox
        label={props.field}
        value={saved()}
        on:keydown={(event: KeyboardEvent & { currentTarget: HTMLInputElement }) => {
          // Keys typed here go no further up the page, where a listener could take them for
          // shortcuts.
          event.stopPropagation()
          const { key, currentTarget } = event
          // The saved text must be back before the blur below, whose handler would otherwise send
          // what Escape gives up.
          if (key === "Escape") currentTarget.value = saved()
          if (key === "Enter" || key === "Escape") currentTarget.blur()
        }}
        onBlur={({ currentTarget: { value } }) => {
          // Leaving a box unchanged sends nothing. Emptying one does send, as "" differs from the
          // saved note.
          if (value !== saved())
            void attempt(() => main.invoke("project:asset-log", id, props.path, props.field, value))
        }}
      />
    </FactLine>
  )
}
