/*
 * Draws the layers as a tree in a long list, with buttons above it that add elements. createLayers
 * owns the rows and carries out the changes, while the code here turns keys, clicks and selection
 * changes into calls on it. A row's element carries its node's uid, which leads a key press from
 * the focused element back to the layer. A change of selection, wherever it was made, scrolls the
 * list to the last element selected.
 */
import { createEffect, type JSX, on, Show } from "solid-js"
import { CutPart } from "../../../../runtime/scene/node"
import { insertText } from "../../actions/text/new-text"
import { displayName, partLabel, tagIcon } from "../../elements/names"
import type { EditorProject } from "../../project/editor-project"
import { IconButton } from "../../ui/buttons/button"
import { Icon } from "../../ui/icon"
import { HeadActions } from "../../ui/lists/head-actions"
import { LongList } from "../../ui/lists/long-list"
import { walkRows } from "../../ui/lists/walk-rows"
import { createLayers, type LayerRow, type Layers } from "./layers"
import styles from "./layers-panel.module.css"

/**
 * LongList reckons with this height and Row sets it on its element, so the two have to share it.
 */
const ROW_PX = 24

/** The elements of every scene, the one on top first. */
export function LayersPanel(props: { project: EditorProject }) {
  const { project } = props
  const layers = createLayers(project)

  /** The arrow keys choose and fold rows. */
  function press(event: KeyboardEvent, list: HTMLElement): void {
    // Data attributes are strings, so the uid is compared as one. A target that is not a row
    // itself, such as a button in it, finds nothing.
    const nodeOf = ({ dataset }: HTMLElement) => layers.rows().find(({ node }) => String(node.uid) === dataset.uid)
    // Walking comes first: when the key leads to another row, that row is picked, toggled with
    // Shift, and folding is not considered.
    const next = walkRows(event, list)
    if (next) {
      layers.pick(nodeOf(next)!.node, event.shiftKey)
      return
    }
    const row = nodeOf(event.target as HTMLElement)
    // Left acts only on an open row and Right only on a folded one. A row that holds nothing has
    // no isOpen, so the key passes on untouched.
    if (row?.isOpen === undefined || event.key !== (row.isOpen ? "ArrowLeft" : "ArrowRight")) return
    event.preventDefault()
    event.stopPropagation()
    layers.turn(row.node)
  }

  /** What is picked on the timeline or the picture is found here, too. */
  function showRow(scrollTo: (row: number) => void, source: string | undefined): void {
    // With no source, the search could hit a row whose node has none either, so `source` is
    // checked as well before scrolling. An element inside a folded row is not in the list, and
    // then the list stays where it is.
    const at = layers.rows().findIndex(({ node }) => node.source === source)
    if (source && at >= 0) scrollTo(at)
  }

  return (
    <>
      <HeadActions>
        <IconButton icon="frame" iconSize={15} label="Add scene" onClick={layers.addScene} />
        <IconButton icon="type" iconSize={15} label="Add text" onClick={() => insertText(project)} />
        <IconButton icon="square" iconSize={15} label="Add rectangle" onClick={() => layers.add("rect")} />
        <IconButton icon="captions" iconSize={15} label="Add captions" onClick={() => layers.add("captions")} />
      </HeadActions>
      <LongList
        label="Layers"
        role="tree"
        rows={layers.rows()}
        keyOf={({ key }) => key}
        rowPx={ROW_PX}
        ref={(scrollTo) => createEffect(on(project.selection.sources, (sources) => showRow(scrollTo, sources.at(-1))))}
        onKeyDown={press}
      >
        {(row) => <Row row={row()} project={project} layers={layers} />}
      </LongList>
    </>
  )
}

/**
 * A build can hand the same row another node, so `props.row` is read late, through functions,
 * while the project and the layers are taken once.
 */
function Row(props: { row: LayerRow; project: EditorProject; layers: Layers }): JSX.Element {
  const { project, layers } = props
  const node = () => props.row.node
  // A part of a cut clip says what its clip does.
  const followed = () => {
    const { node } = props.row
    project.picture.follow(node instanceof CutPart ? node.cut : node)
    return node
  }
  const label = () => {
    const node = followed()
    return node instanceof CutPart ? partLabel(node) : displayName(node)
  }
  const isHidden = () => Boolean(followed().props.hidden)

  // A double click arrives as mousedown, click, mousedown, click, dblclick. Only the first
  // mousedown has a detail of 1, so the scene is noted before either click can switch it, and
  // `open` can still go back to it.
  return (
    // Focused like a list's row, not like a button: the editor's keys go on working on what was selected.
    <div
      role="treeitem"
      tabIndex={-1}
      data-uid={node().uid}
      aria-level={props.row.depth + 1}
      aria-expanded={props.row.isOpen}
      aria-selected={project.selection.isSelected(node().source)}
      data-hidden={isHidden() ? "" : undefined}
      class={styles.row}
      style={{ height: `${ROW_PX}px`, "padding-left": `${8 + 14 * props.row.depth}px` }}
      on:mousedown={({ detail }) => detail === 1 && layers.noteScene()}
      on:click={(event) => {
        // The fold and eye buttons do their own work, and a press on them must not change the
        // selection too.
        if (!isOnButton(event)) layers.pick(node(), event.shiftKey || event.ctrlKey || event.metaKey)
      }}
      on:dblclick={(event) => {
        // Two quick presses on a button also end in a dblclick, which must not open the layer.
        if (!isOnButton(event)) layers.open(node())
      }}
    >
      <span class={styles.fold}>
        <Show when={props.row.isOpen !== undefined}>
          <button
            type="button"
            tabIndex={-1}
            aria-label={props.row.isOpen ? "Fold" : "Open"}
            onClick={() => layers.turn(node())}
          >
            <Icon name={props.row.isOpen ? "chevronDown" : "chevronRight"} size={12} />
          </button>
        </Show>
      </span>
      <span class={styles.tag} data-tip={node().tag}>
        <Icon name={tagIcon(node().tag)} size={14} />
      </span>
      <span class={styles.label}>{label()}</span>
      <Show when={node().tag !== "scene"}>
        <IconButton
          class={styles.eye}
          tabIndex={-1}
          icon={isHidden() ? "eyeOff" : "eye"}
          iconSize={14}
          label={isHidden() ? "Show" : "Hide"}
          onClick={() => layers.toggleHidden(node())}
        />
      </Show>
    </div>
  )
}

/**
 * The press often lands on the icon within a button, so the search climbs from the target. The row
 * is a div and does not count.
 */
const isOnButton = ({ target }: Event) => target instanceof Element && target.closest("button") !== null
