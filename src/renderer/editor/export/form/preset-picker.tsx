/*
 * Offers a list of presets with a button beside it, and swaps both for a naming form while a new
 * one is saved. The button deletes where the current preset is the person's own, and opens the
 * naming form otherwise. `save` waits for the caller's `onSave` and closes the form once that has
 * succeeded. A failure goes into `problem`, which takes the place of the note.
 */
import { createSignal, Show } from "solid-js"
import { Button } from "../../ui/buttons/button"
import { TextBox } from "../../ui/fields/text/text-box"
import { Select } from "../../ui/menu/select"
import { errText } from "../../ui/toast"
import styles from "./preset-picker.module.css"
import { Setting } from "./setting"

interface Named {
  id: string
  name: string
}

/** Whole settings under a name: chosen from a list, kept, and deleted where they are the person's own. */
export function PresetPicker(props: {
  presets: readonly Named[]
  /** The one that the settings are now. */
  current: Named | undefined
  /** What the list shows where there is none. */
  none: string
  note: string
  tip: string
  saveTip: string
  /** The name that a new one starts from. */
  firstName?: string
  nameMax: number
  isOwn: (preset: Named) => boolean
  onChoose: (id: string) => void
  onSave: (name: string) => Promise<unknown>
  onDelete: (preset: Named) => unknown
}) {
  const [isNaming, setNaming] = createSignal(false)
  const [problem, setProblem] = createSignal("")
  const own = () => (props.current && props.isOwn(props.current) ? props.current : undefined)

  async function save(name: string): Promise<void> {
    // Spaces alone are refused before the caller is asked, and the form stays open.
    if (!name.trim()) {
      setProblem("Give the preset a name.")
      return
    }
    try {
      await props.onSave(name.trim())
      // Skipped when `onSave` throws, so the typed name stays there to be corrected.
      close()
    } catch (error) {
      setProblem(errText(error))
    }
  }

  function close(): void {
    setNaming(false)
    // Without this, a refusal would still stand under the list after Cancel.
    setProblem("")
  }

  return (
    <Setting label="Preset" note={problem() ? undefined : props.note} problem={problem()}>
      <Show
        when={isNaming()}
        fallback={
          <>
            <Select
              title={props.tip}
              value={props.current?.id ?? ""}
              options={[
                ...(props.current ? [] : [{ value: "", label: props.none }]),
                ...props.presets.map(({ id, name }) => ({ value: id, label: name })),
              ]}
              onChange={(id) => id && props.onChoose(id)}
            />
            <Show
              when={own()}
              fallback={
                <Button tip={props.saveTip} onClick={() => setNaming(true)}>
                  Save…
                </Button>
              }
            >
              {(preset) => (
                <Button tip={`Delete the preset ${preset().name}`} onClick={() => props.onDelete(preset())}>
                  Delete
                </Button>
              )}
            </Show>
          </>
        }
      >
        <NewName name={props.firstName ?? ""} nameMax={props.nameMax} onSave={save} onCancel={close} />
      </Show>
    </Setting>
  )
}

function NewName(props: { name: string; nameMax: number; onSave: (name: string) => void; onCancel: () => void }) {
  let input!: HTMLInputElement
  return (
    <form
      class={styles.naming}
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load the page anew.
        event.preventDefault()
        props.onSave(input.value)
      }}
    >
      <TextBox
        ref={(field) => {
          input = field
          // The ref runs while the field is still being set up, so selecting waits a microtask.
          // Typing then replaces the suggested name.
          queueMicrotask(() => field.select())
        }}
        label="Preset name"
        placeholder="Preset name"
        maxLength={props.nameMax}
        value={props.name}
        on:keydown={(event) => {
          if (event.key !== "Escape") return
          // Keeps Escape from also reaching what listens further out. An `on:` listener sits on
          // the element; a delegated one would run at the document, too late for that.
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
