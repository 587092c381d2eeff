/*
 * Lays out the settings for a media file, a summary of what they produce, and the foot that starts
 * the export. Stored settings are filled in once for the controls, and each control sends its
 * change back through the form, which brings new settings down again. The summary also takes in
 * the scene's facts and the media known to be missing, and it decides whether there is anything to
 * export.
 */
import { createMemo, Show } from "solid-js"
import { audioOnly, normalizeExport } from "../../../../shared/export/settings"
import type { EditorProject } from "../../project/editor-project"
import { createSceneFacts } from "../scene-facts"
import { FORMAT_LABELS, formatsFor } from "../settings/choices"
import { summary } from "../settings/summary"
import { AudioSettings } from "./audio-settings"
import { Choice, named } from "./choice"
import { ExportFoot } from "./export-foot"
import type { ExportForm } from "./export-form"
import styles from "./file-form.module.css"
import { PathField } from "./path-field"
import { PresetField } from "./preset-field"
import { exportPresets } from "./presets"
import { SummaryList } from "./summary-list"
import { VideoSettings } from "./video-settings"

/** A media file of the open scene: all that can be set of it, and what that makes. */
export function FileForm(props: { project: EditorProject; form: ExportForm }) {
  // Both are read once; the export page builds this anew when the form changes.
  const { project, form } = props
  const presets = exportPresets(project.main)
  const scene = createSceneFacts(project.picture)
  // The controls need a value for every setting, even while the stored ones are still null.
  const filled = createMemo(() => normalizeExport(form.settings()))
  // Follows the scene and the media check as well as the settings, so the size and the warning
  // change without an edit here.
  const outcome = createMemo(() => summary(form.settings(), { ...scene(), offline: form.offline() }))
  const rows = () => {
    // When the outcome is empty, its reason takes the place of the size note and the export button
    // is disabled.
    const { video, audio, range, size } = outcome()
    return [["Video", video], ["Audio", audio], ["Range", range], ["Size", size]] as const // biome-ignore format: short
  }

  return (
    <>
      {/* The export takes its settings once it has looked for what stands in its way. */}
      <div class={styles.fields} inert={form.isStarting()}>
        <PresetField form={form} presets={presets} />
        <PathField path={form.path()} onChange={form.setPath} onChoose={form.choosePath} />
        <Choice
          label="Format"
          value={filled().format}
          options={named(formatsFor(presets.capabilities()), FORMAT_LABELS)}
          onChange={(format) => form.change({ format })}
        />
        <Show when={!audioOnly(filled().format)}>
          <VideoSettings
            picture={project.picture}
            scene={scene()}
            filled={filled()}
            capabilities={presets.capabilities()}
            onChange={(video) => form.change({ video })}
          />
        </Show>
        <AudioSettings filled={filled()} onChange={(audio) => form.change({ audio })} />
      </div>
      <div class={styles.summary}>
        <SummaryList rows={rows()} />
        <p class={styles.note} data-warning={outcome().empty ? "" : undefined}>
          {outcome().empty ?? outcome().sizeNote}
        </p>
      </div>
      <ExportFoot form={form} isEmpty={outcome().empty !== null} />
    </>
  )
}
