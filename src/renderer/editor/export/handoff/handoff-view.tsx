/*
 * Draws the form that hands a scene over, and below it what came of the last try. The state lives
 * in the form from `handoffFormOf`; the view reads its accessors and gives its setters straight to
 * the fields. The summary is worked out from the scene's facts and the format, and changes with
 * either. Export calls `start` and is disabled while that runs; then the footer shows what was
 * saved, with its warnings, or the error.
 */
import { For, Show } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { fpsLabel } from "../../../../shared/frame-rate"
import {
  HANDOFF_FORMATS,
  HANDOFF_LABELS,
  type HandoffFormat,
  type HandoffResult,
  isCaptionFormat,
} from "../../../../shared/handoff/format"
import { counted } from "../../../../shared/numbers"
import type { EditorProject } from "../../project/editor-project"
import { Button } from "../../ui/buttons/button"
import { clock } from "../clock"
import { fileName } from "../file-path"
import { Choice, named } from "../form/choice"
import foot from "../form/export-foot.module.css"
import styles from "../form/file-form.module.css"
import { PathField } from "../form/path-field"
import { SettingGroup } from "../form/setting"
import { SummaryList } from "../form/summary-list"
import { createSceneFacts } from "../scene-facts"
import { showInFolder } from "../show-in-folder"
import { handoffFormOf } from "./handoff-form"

/**
 * The type asks for each format, so a new one doesn't compile until it has its note.
 */
const NOTES: Record<HandoffFormat, string> = {
  srt: "The captions as subtitle lines, for YouTube, Vimeo or any player.",
  vtt: "The captions as subtitle lines, for the web and most players.",
  fcpxml:
    "The cut, linked to your source files, for Final Cut Pro and DaVinci Resolve. Text, graphics and effects stay in Pelmor.",
  xml: "The cut, linked to your source files, for Premiere Pro (File > Import) and DaVinci Resolve. Text, graphics and effects stay in Pelmor.",
}

/** The scene for another program: its captions, or its cut. */
export function HandoffView(props: { project: EditorProject; scene: SceneNode }) {
  // Solid runs this body once, so the project and the form stay those that the view was made with.
  const { project } = props
  const form = handoffFormOf(project, props.scene)
  const scene = createSceneFacts(project.picture)
  const rows = () => {
    const { workArea, duration, fps } = scene()
    // `SummaryList` splits a text at " · " and marks each part to stay whole, so the separator has
    // to be exactly this one.
    const range = ["Range", `${workArea ? "Work area" : "Entire scene"} · ${clock(duration)}`] as const
    // Captions get no rate row. `as const` keeps each row the pair of label and text that
    // `SummaryList` takes.
    return isCaptionFormat(form.format())
      ? [["Holds", "Every caption's words, with their punctuation"] as const, range]
      : [
          ["Holds", "Footage, stills and sound, on whole frames"] as const,
          range,
          ["Rate", `${fpsLabel(fps)} fps`] as const,
        ]
  }

  return (
    <>
      <div class={styles.fields}>
        <Choice
          label="Format"
          value={form.format()}
          options={named(HANDOFF_FORMATS, HANDOFF_LABELS)}
          onChange={form.setFormat}
          note={NOTES[form.format()]}
        />
        <PathField path={form.path()} onChange={form.setPath} onChoose={form.choosePath} />
        <SettingGroup title="Summary">
          <SummaryList rows={rows()} />
          <p class={styles.note}>
            To hand off part of the scene, mark In and Out under the preview or on the Program monitor.
          </p>
        </SettingGroup>
      </div>
      <footer class={foot.foot}>
        <Show when={form.saved()}>
          {(saved) => (
            <>
              <p role="status">
                {savedSentence(saved())}{" "}
                <Button kind="link" onClick={() => showInFolder(project.main, saved().path)}>
                  Show in Folder
                </Button>
              </p>
              <For each={saved().warnings}>{(warning) => <p class={foot.warning}>{warning}</p>}</For>
            </>
          )}
        </Show>
        <Show when={form.error()}>
          {(error) => (
            <p class={foot.problem} role="alert">
              {error()}
            </p>
          )}
        </Show>
        <Button kind="primary" class={foot.export} disabled={form.isBusy()} onClick={form.start}>
          Export
        </Button>
      </footer>
    </>
  )
}

/**
 * For /out/cut 2.xml with /out/cut.xml kept, the sentence ends "to cut 2.xml, beside the cut.xml
 * already there."
 */
function savedSentence({ path, cues, clips, keptExisting }: HandoffResult): string {
  // Compared with undefined, so that 0 cues still reads as captions and not as clips.
  const what = cues === undefined ? counted(clips ?? 0, "clip") : counted(cues, "caption")
  const beside = keptExisting ? `, beside the ${fileName(keptExisting)} already there` : ""
  return `Saved ${what} to ${fileName(path)}${beside}.`
}
