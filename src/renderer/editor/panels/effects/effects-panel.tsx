/*
 * Lists the catalog's effects in folders, filtered by a search, and applies them by drag,
 * double-click or Enter. The query and the stored list of open folders feed effectRows, whose
 * result is drawn as Folder and Entry rows. A search overrides the stored folders without changing
 * them, so clearing it brings the earlier state back.
 */
import { createMemo, createSignal, For, Show } from "solid-js"
import { applyToSelection } from "../../actions/effects/apply-effect"
import { dragEffect, endEffectDrag } from "../../elements/effect-drag"
import type { EffectEntry } from "../../elements/effects/catalog"
import type { EditorProject } from "../../project/editor-project"
import { TextBox } from "../../ui/fields/text/text-box"
import { Icon } from "../../ui/icon"
import { walkRows } from "../../ui/lists/walk-rows"
import { Empty } from "../../ui/notices/empty"
import { createStored } from "../../ui/stored"
import { notify } from "../../ui/toast"
import { depthOf, type EffectRow, effectRows, nameOf } from "./effect-tree"
import styles from "./effects-panel.module.css"

/**
 * Guards the stored value, which may hold something of another shape.
 */
const isPaths = (value: unknown): value is readonly string[] =>
  Array.isArray(value) && value.every((path) => typeof path === "string")

/**
 * Held at module level, so it outlives the panel when that is closed.
 */
const [openFolders, setOpenFolders] = createStored<readonly string[]>("pelmor:effects-open", ["Video Effects"], isPaths)

/** All that can be put on a clip, in folders. */
export function EffectsPanel(props: { project: EditorProject }) {
  const [query, setQuery] = createSignal("")
  // Rows are path strings or catalog entries, which stay equal from one run to the next. For can
  // thus keep the elements of rows that remain, and their focus with them.
  const rows = createMemo(() => effectRows(query(), new Set(openFolders())))
  const isSearching = () => query().trim() !== ""
  const isOpen = (folder: string) => isSearching() || openFolders().includes(folder)
  let list!: HTMLDivElement

  function turn(folder: string): void {
    // Every folder is open in a search, so a click would change the stored list with nothing to
    // see.
    if (isSearching()) return
    // Only the folder's own path is added or removed. Closing "Video Effects" leaves "Video
    // Effects/Blur" in the list, so the inner folder is open again when the outer one is.
    const others = openFolders().filter((path) => path !== folder)
    setOpenFolders(isOpen(folder) ? others : [...others, folder])
  }

  /** The arrow keys go from row to row, out of the search field and back. */
  function press(event: KeyboardEvent): void {
    // walkRows gets the key first. An ArrowUp that it does not take moves the focus to the search
    // field.
    if (walkRows(event, list) || event.key !== "ArrowUp") return
    event.preventDefault()
    event.stopPropagation()
    ;(event.currentTarget as HTMLElement).querySelector("input")!.focus()
  }

  return (
    <div class={styles.effects} on:keydown={press}>
      <div class={styles.search} data-start="">
        <TextBox
          icon="search"
          label="Search effects"
          placeholder="Search effects"
          value={query()}
          onInput={({ currentTarget }) => setQuery(currentTarget.value)}
        />
      </div>
      <div ref={list} class={styles.list}>
        <For each={rows()} fallback={<Empty>No effect matches.</Empty>}>
          {(row) =>
            typeof row === "string" ? (
              <Folder path={row} isOpen={isOpen(row)} turn={() => turn(row)} />
            ) : (
              <Entry entry={row} project={props.project} />
            )
          }
        </For>
      </div>
    </div>
  )
}

/**
 * The left padding is 8 px plus 14 px a level. The folder "Video Effects/Blur" has depth 1 and
 * gets 22 px; an effect in it has depth 2 and one step more, which makes 50 px.
 */
const indent = (row: EffectRow, more = 0) => ({ "padding-left": `${8 + 14 * (depthOf(row) + more)}px` })

function Folder(props: { path: string; isOpen: boolean; turn: () => void }) {
  return (
    <button
      type="button"
      data-row=""
      class={styles.row}
      style={indent(props.path)}
      aria-expanded={props.isOpen}
      on:click={() => props.turn()}
    >
      <Icon name={props.isOpen ? "chevronDown" : "chevronRight"} size={12} />
      <Icon name="folder" size={14} />
      <span>{nameOf(props.path)}</span>
    </button>
  )
}

/**
 * The entry can be destructured, as For makes a new Entry for each row and does not swap the entry
 * of an existing one.
 */
function Entry({ entry, project }: { entry: EffectEntry; project: EditorProject }) {
  const apply = () => void applyToSelection(project, entry)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a browser lets no button be dragged.
    <div
      role="button"
      tabIndex={0}
      data-row=""
      class={styles.row}
      style={indent(entry, 1)}
      data-tip="Drag onto a clip, or double-click to apply to the selection"
      draggable="true"
      on:dragstart={({ dataTransfer, currentTarget }) => {
        dragEffect(dataTransfer!, entry)
        // The whole row would hide the clip that it is dragged onto.
        dataTransfer!.setDragImage(currentTarget.lastElementChild!, -12, 0)
      }}
      on:dragend={() => {
        // The browser fires dragend after a failed or cancelled drop too, so the drag is ended
        // here in every case, and a refusal is told to the user.
        const refusal = endEffectDrag()
        if (refusal) notify(refusal, "error")
      }}
      on:dblclick={apply}
      on:keydown={(event) => {
        // A div with the role of a button does not act on Enter by itself.
        if (event.key !== "Enter") return
        // Keeps the Enter that applies the effect from reaching key handlers further up.
        event.stopPropagation()
        apply()
      }}
    >
      <Show when={entry.kind === "transition"} fallback={<i class={styles.fx}>fx</i>}>
        <Icon name="transition" size={14} />
      </Show>
      <span>{entry.name}</span>
    </div>
  )
}
