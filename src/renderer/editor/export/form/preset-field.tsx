import { createSignal, Show } from "solid-js"
import { PRESET_NAME_MAX } from "../../../../shared/export/presets"
import { Button } from "../../ui/buttons/button"
import { TextBox } from "../../ui/fields/text-box"
import { Select } from "../../ui/menu/select"
import { errText } from "../../ui/toast"
import type { ExportForm } from "./export-form"
import styles from "./preset-field.module.css"
import type { Presets } from "./presets"
import { Setting } from "./setting"

/** Fills every setting at once, and keeps a person's own under a name. */
export function PresetField(props: { form: ExportForm; presets: Presets }) {
  const { form, presets } = props
  const [isNaming, setNaming] = createSignal(false)
  const [problem, setProblem] = createSignal("")
  const current = () => presets.matching(form.settings())
  const own = () => {
    const preset = current()
    return preset && presets.isOwn(preset) ? preset : undefined
  }
  const note = () => {
    if (own()) return "One of your presets."
    return current()?.note || "Your own settings: Save… keeps them."
  }

  async function save(name: string): Promise<void> {
    if (!name.trim()) {
      setProblem("Give the preset a name.")
      return
    }
    try {
      await presets.save(name.trim(), form.settings() ?? {})
      close()
    } catch (error) {
      setProblem(errText(error))
    }
  }

  function close(): void {
    setNaming(false)
    setProblem("")
  }

  return (
    <Setting label="Preset" note={problem() ? undefined : note()} problem={problem()}>
      <Show
        when={isNaming()}
        fallback={
          <>
            <Select
              title={note()}
              value={current()?.id ?? ""}
              options={[
                ...(current() ? [] : [{ value: "", label: "Custom" }]),
                ...presets.all().map(({ id, name }) => ({ value: id, label: name })),
              ]}
              onChange={(id) => {
                const preset = presets.all().find((preset) => preset.id === id)
                if (preset) void form.replaceSettings(structuredClone(preset.settings))
              }}
            />
            <Show
              when={own()}
              fallback={
                <Button tip="Save these settings as a preset" onClick={() => setNaming(true)}>
                  Save…
                </Button>
              }
            >
              {(preset) => (
                <Button tip={`Delete the preset ${preset().name}`} onClick={() => presets.remove(preset())}>
                  Delete
                </Button>
              )}
            </Show>
          </>
        }
      >
        <NameBox name={current()?.name ?? ""} onSave={save} onCancel={close} />
      </Show>
    </Setting>
  )
}

function NameBox(props: { name: string; onSave: (name: string) => void; onCancel: () => void }) {
  let input!: HTMLInputElement
  return (
    <form
      class={styles.naming}
      onSubmit={(event) => {
        event.preventDefault()
        props.onSave(input.value)
      }}
    >
      <TextBox
        ref={(field) => {
          input = field
          queueMicrotask(() => field.select())
        }}
        label="Preset name"
        placeholder="Preset name"
        maxLength={PRESET_NAME_MAX}
        value={props.name}
        on:keydown={(event) => {
          if (event.key !== "Escape") return
          event.stopPropagation()
          props.onCancel()
        }}
      />
      <Button onClick={() => props.onCancel()}>Cancel</Button>
      <Button type="submit" kind="primary">
        Save
      </Button>
    </form>
  )
}
