/*
 * Joins an export form to the presets: the one that its settings match is current, and choosing
 * another puts a deep copy of its settings into the form, so later edits can't reach into the
 * preset.
 */
import { PRESET_NAME_MAX } from "../../../../shared/export/presets"
import type { ExportForm } from "./export-form"
import { PresetPicker } from "./preset-picker"
import type { Presets } from "./presets"

/** Fills every setting of a file at once, and keeps a person's own under a name. */
export function PresetField(props: { form: ExportForm; presets: Presets }) {
  const { form, presets } = props
  // Undefined where no preset matches; the list then shows "Custom".
  const current = () => presets.matching(form.settings())
  // The picker hands back just an id and a name, so the whole preset is looked up here.
  const named = (id: string) => presets.all().find((preset) => preset.id === id)
  const isOwn = ({ id }: { id: string }) => presets.isOwn(named(id)!)
  const note = () => {
    const preset = current()
    if (preset && presets.isOwn(preset)) return "One of your presets."
    return preset?.note || "Your own settings: Save… keeps them."
  }
  return (
    <PresetPicker
      presets={presets.all()}
      current={current()}
      none="Custom"
      note={note()}
      tip={note()}
      saveTip="Save these settings as a preset"
      firstName={current()?.name}
      nameMax={PRESET_NAME_MAX}
      isOwn={isOwn}
      onChoose={(id) => void form.replaceSettings(structuredClone(named(id)!.settings))}
      onSave={(name) => presets.save(name, form.settings() ?? {})}
      onDelete={({ id }) => presets.remove(named(id)!)}
    />
  )
}
