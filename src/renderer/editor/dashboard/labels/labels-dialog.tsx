/*
 * Edits the labels of one workspace, in a row for each and a form for a new one. Changes go out
 * through the functions of `save-labels` and come back as new `labels`, from which the rows are
 * worked out again. A label's name is its key throughout: for its row, its colour picker and its
 * count of projects. One signal holds which picker is open, so there is one at most.
 */
import { createMemo, createSignal, For, Show } from "solid-js"
import { counted } from "../../../../shared/numbers"
import { LABEL_NAME_MAX, type Label, type LabelColor, nextColor } from "../../../../shared/plan/labels"
import { Button, IconButton } from "../../ui/buttons/button"
import { ask } from "../../ui/dialog/ask"
import { Dialog } from "../../ui/dialog/dialog"
import { NameBox } from "../../ui/fields/text/name-box"
import { TextBox } from "../../ui/fields/text/text-box"
import { labelHue } from "../plan/chips"
import type { ProjectRow } from "../projects"
import { ColorPicker } from "./color-picker"
import styles from "./labels-dialog.module.css"
import { addLabel, removeLabel, updateLabel } from "./save-labels"

/** Stands for the label that is being made. */
const NEW = Symbol("new")

interface LabelsDialogProps {
  workspace: string
  labels: readonly Label[]
  /** All that are listed; those of the workspace count. */
  projects: readonly ProjectRow[]
  onClose: () => void
}

/** The labels of a workspace. Its projects follow each change. */
export function LabelsDialog(props: LabelsDialogProps) {
  const [name, setName] = createSignal("")
  // Undefined until somebody picks. Until then the new label shows the suggested colour, which can
  // change as labels come and go.
  const [color, setColor] = createSignal<LabelColor>()
  // Null when no picker is open. `NEW` is a symbol, so it can't be mistaken for a label, whatever
  // that is called.
  const [picking, setPicking] = createSignal<string | typeof NEW | null>(null)
  const newColor = () => color() ?? nextColor(props.labels)
  // A second press on the same swatch closes its picker; a press on another moves it there.
  const turn = (which: string | typeof NEW) => setPicking(picking() === which ? null : which)

  /**
   * The label that somebody is at: its row stays with what is typed there, and in its place, whatever others do to the
   * list. A row that moves would lose the focus, and half a name would count.
   */
  const [held, setHeld] = createSignal<string | null>(null)
  // Takes its own last result to keep the order while a row is held. With a, b, c shown and b
  // held, a list that becomes a, c, d gives a, b, c, d. Once the focus leaves, it is a, c, d.
  const rows = createMemo((last: readonly string[]) => {
    const names = props.labels.map(({ name }) => name)
    if (held() === null) return names
    const kept = last.filter((name) => name === held() || names.includes(name))
    return [...kept, ...names.filter((name) => !last.includes(name))]
  }, [])

  // Labels belong to a workspace, so the same name on a project of another one doesn't count.
  const uses = (label: string) =>
    props.projects.filter(({ workspace, plan }) => workspace === props.workspace && plan?.labels?.includes(label))
      .length

  async function add(): Promise<void> {
    const typed = name().trim()
    // The box is emptied only after the label was added. A name that was turned down stays, to be
    // changed.
    if (!typed || !(await addLabel(props.workspace, typed, newColor()))) return
    setName("")
    // Back to the suggestion, or the next label would get the same colour.
    setColor(undefined)
  }

  async function remove(name: string): Promise<void> {
    const count = uses(name)
    // A label that no project carries goes at once; there is nothing to lose that is worth a
    // question.
    const isSure =
      count === 0 ||
      (await ask({
        title: `Remove the label ${name}?`,
        body: `It comes off ${counted(count, "project")} in this workspace. Their stage and dates stay.`,
        confirm: "Remove Label",
        danger: true,
      }))
    if (isSure) await removeLabel(props.workspace, name)
  }

  return (
    <Dialog
      title="Labels"
      width={420}
      closesOnPressBeside
      onClose={props.onClose}
      onSubmit={add}
      buttons={<Button onClick={props.onClose}>Done</Button>}
    >
      <p>Labels sort this workspace's projects: a series, a format, a sponsor. Each project can carry several.</p>
      <div class={styles.labels}>
        <For each={rows()} fallback={<p>No labels yet. Add the first below.</p>}>
          {(name) => {
            // `For` keeps a row as long as its name is in the list, so a new colour changes the
            // row in place and leaves the focus alone. When a held label is gone from the props,
            // its last known state is drawn on. The seed serves only if there was never a match.
            const label = createMemo((last: Label) => props.labels.find((each) => each.name === name) ?? last, {
              name,
              color: nextColor([]),
            })
            return (
              <>
                <div class={styles.label} onFocusIn={() => setHeld(name)} onFocusOut={() => setHeld(null)}>
                  <Swatch
                    label={`Colour of ${label().name}`}
                    color={label().color}
                    onClick={() => turn(label().name)}
                  />
                  <NameBox
                    label={`Name of ${label().name}`}
                    name={label().name}
                    maxLength={LABEL_NAME_MAX}
                    onRename={(name) => name !== "" && updateLabel(props.workspace, label().name, { name })}
                  />
                  <small>{uses(label().name) === 0 ? "Unused" : counted(uses(label().name), "project")}</small>
                  <IconButton
                    icon="close"
                    iconSize={14}
                    label={`Remove ${label().name}`}
                    onClick={() => remove(label().name)}
                  />
                </div>
                <Show when={picking() === label().name}>
                  <ColorPicker
                    label={`Colour of ${label().name}`}
                    color={label().color}
                    onClose={() => setPicking(null)}
                    onPick={(color) => {
                      setPicking(null)
                      // Picking the colour it already has closes the picker and saves nothing.
                      if (color !== label().color) void updateLabel(props.workspace, label().name, { color })
                    }}
                  />
                </Show>
              </>
            )
          }}
        </For>
      </div>
      <div class={styles.label}>
        <Swatch label="Colour of the new label" color={newColor()} onClick={() => turn(NEW)} />
        <TextBox
          label="New label"
          placeholder="New label"
          autofocus
          maxLength={LABEL_NAME_MAX}
          value={name()}
          onInput={({ currentTarget }) => setName(currentTarget.value)}
        />
        <Button type="submit" disabled={name().trim() === ""}>
          Add
        </Button>
      </div>
      <Show when={picking() === NEW}>
        <ColorPicker
          label="Colour of the new label"
          color={newColor()}
          onClose={() => setPicking(null)}
          onPick={(color) => {
            setPicking(null)
            // Kept here until the label is added; nothing is saved yet.
            setColor(color)
          }}
        />
      </Show>
    </Dialog>
  )
}

/**
 * It has the type "button" because one swatch stands beside the submit button, and choosing a
 * colour must not add the label.
 */
function Swatch(props: { label: string; color: LabelColor; onClick: () => void }) {
  return (
    <button
      type="button"
      class={styles.swatch}
      style={labelHue(props.color)}
      aria-label={props.label}
      data-tip="Colour"
      onClick={() => props.onClick()}
    />
  )
}
