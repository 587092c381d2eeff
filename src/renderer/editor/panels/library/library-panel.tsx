/*
 * Draws the library panel: tabs for the project's own media and the shared libraries, a path,
 * search and kind filters, the files themselves, and a footer of commands. The chosen scope picks
 * a library view, from which createLibraryPanel makes the panel object that the components here
 * pass around. Filters and sorting feed its `rows`, which Files hands to LongList as lines or
 * cards. Selection, open bins and renaming live in the view, whereas scope, sort order, layout and
 * picture size come from the shell's settings.
 */
import { createEffect, For, on, Show } from "solid-js"
import { goUp, parentBin } from "../../actions/library/bins"
import { pickFiles } from "../../actions/library/import-files"
import { itsAssets, libraryName } from "../../actions/library/library-names"
import { CommandButton } from "../../commands/command-button"
import { keysMatch } from "../../commands/keys/match"
import {
  iconSize,
  PROJECT_SCOPES,
  projectScope,
  projectView,
  setIconSize,
  setProjectScope,
  setProjectSort,
} from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import type { LibraryView } from "../../project/library/library-view"
import { IconButton } from "../../ui/buttons/button"
import { Tabs } from "../../ui/buttons/tabs"
import { Slider } from "../../ui/fields/numbers/slider"
import { TextBox } from "../../ui/fields/text/text-box"
import { Icon } from "../../ui/icon"
import { HeadActions } from "../../ui/lists/head-actions"
import { LongList } from "../../ui/lists/long-list"
import { walkRows } from "../../ui/lists/walk-rows"
import { openContextMenu } from "../../ui/menu/context-menu"
import { Empty } from "../../ui/notices/empty"
import { binTarget, importTarget } from "./drops"
import { COLUMNS } from "./files/columns"
import { KIND_LABELS } from "./files/file-texts"
import { Card, Line } from "./files/rows"
import { ICON_MAX, ICON_MIN, listRowH, listRowWidth } from "./files/tile-size"
import { createLibraryPanel, type LibraryPanel as Panel } from "./library"
import styles from "./library-panel.module.css"
import { bodyMenu, revealLibrary } from "./menus"
import { binPath, rowKey } from "./order/bin-tree"
import { nextSort, type SortKey, writeSort } from "./order/sort-assets"

/** The files that a project is made with: its own, and those that it shares. */
export function LibraryPanel(props: { project: EditorProject }) {
  const { project } = props
  return (
    <Show when={projectScope()} keyed>
      {(scope) => {
        // The Show around this is keyed, so another scope builds a new panel: search text and kind
        // filter start afresh, while the selection stays with the view.
        const view = scope === "project" ? project.libraries.own : project.libraries.others[scope]
        return <Library panel={createLibraryPanel(project, view)} />
      }}
    </Show>
  )
}

/**
 * Functions, called while the tabs are drawn, so the workspace's name and icon are read at that
 * moment. Each is handed the workspace's view, which two of them ignore.
 */
const SCOPE_TABS = {
  project: () => ({ label: "Project", tip: "This project's own media" }),
  workspace: (view: LibraryView) => {
    const name = libraryName(view)
    // The owner or its workspace may be absent, in which case the label is the name alone.
    const icon = view.owner()?.workspace?.icon
    const tip = `${name}'s assets: any project in this workspace can use them`
    return { label: icon ? `${icon} ${name}` : name, tip }
  },
  shared: () => ({ label: "Shared", tip: "Shared assets: every workspace's projects can use them" }),
}

/**
 * The kind buttons appear from two kinds on, as with a single kind they would filter nothing. The
 * checked one comes from `panel.kind()`, which falls back to "all" once the last file of the
 * wanted kind is gone, so a button that has vanished can't go on filtering.
 */
function Library(props: { panel: Panel }) {
  const { panel } = props
  const { project, view } = panel
  // Can be a plain constant: a change of scope builds this component anew with another view.
  const isOwn = view.scope === "project"
  return (
    <div class={styles.library} {...importTarget(panel)}>
      <HeadActions>
        <IconButton
          icon="plus"
          iconSize={15}
          label={isOwn ? "Import from computer" : `Copy files from the computer into ${itsAssets(view)}`}
          onClick={() => pickFiles(project, view)}
        />
        <IconButton icon="refresh" iconSize={15} label="Refresh" onClick={view.load} />
      </HeadActions>
      <Tabs
        label="Library"
        tabs={PROJECT_SCOPES.map((id) => ({ id, ...SCOPE_TABS[id](project.libraries.others.workspace) }))}
        chosen={view.scope}
        onChoose={setProjectScope}
      />
      <Show when={isOwn} fallback={<SharedPath panel={panel} />}>
        <BinPath panel={panel} />
      </Show>
      <div class={styles.search}>
        <TextBox
          icon="search"
          placeholder="Search"
          label={isOwn ? "Search the project" : `Search ${itsAssets(view)}`}
          value={panel.query()}
          onInput={({ currentTarget }) => panel.setQuery(currentTarget.value)}
        />
        <span>{panel.countText()}</span>
      </div>
      <Show when={panel.kinds().length > 1}>
        <div class={styles.kinds} role="radiogroup" aria-label="Show files of a type">
          <For each={["all", ...panel.kinds()] as const}>
            {(kind) => (
              // biome-ignore lint/a11y/useSemanticElements: a row of words, not of circles.
              <button
                type="button"
                role="radio"
                aria-checked={panel.kind() === kind}
                onClick={() => panel.setKind(kind)}
              >
                {KIND_LABELS[kind]}
              </button>
            )}
          </For>
        </div>
      </Show>
      <Show when={view.data()?.broken}>{(mistake) => <p class={styles.broken}>{mistake()}</p>}</Show>
      <Show when={view.data()?.unlisted}>{(which) => <p class={styles.broken}>{which()}</p>}</Show>
      <Files panel={panel} />
      <footer class={styles.foot}>
        <CommandButton command="assets.list" iconSize={15} />
        <CommandButton command="assets.thumbnails" iconSize={15} />
        <Slider
          label="Thumbnail size"
          min={ICON_MIN}
          max={ICON_MAX}
          step={1}
          value={iconSize()}
          onInput={setIconSize}
        />
        <Show when={isOwn}>
          <CommandButton command="assets.newBin" iconSize={15} />
        </Show>
        <CommandButton command="assets.remove" iconSize={15} tip={isOwn ? "Clear" : "Delete"} />
      </footer>
    </div>
  )
}

/**
 * The button for going up is also a drop target, for the parent of the bin being shown. The parent
 * is passed as a function because it changes as bins are entered and left.
 */
function BinPath(props: { panel: Panel }) {
  const { panel } = props
  const { project, view } = panel
  // Runs from the outermost bin inwards: within "Inside" of "Day 10" it reads "<project> / Day 10
  // / Inside", and at the top level it is the project's name alone.
  const path = () =>
    [project.info()?.name ?? "Project", ...binPath(view.bins(), view.bin()).map(({ name }) => name)].join(" / ")
  return (
    <div class={styles.path}>
      <IconButton
        icon="arrowUp"
        iconSize={14}
        label="Up one level"
        disabled={view.bin() === undefined}
        onClick={() => goUp(project)}
        {...binTarget(panel, () => parentBin(project.libraries))}
      />
      <span data-tip={path()}>{path()}</span>
    </div>
  )
}

/**
 * Takes the place of BinPath for a library that isn't the project's own: it reveals the folder
 * instead of going up through bins.
 */
function SharedPath(props: { panel: Panel }) {
  const { project, view } = props.panel
  return (
    <div class={styles.path}>
      <IconButton
        icon="folderOpen"
        iconSize={14}
        label="Reveal in Folder"
        onClick={() => revealLibrary(project, view)}
      />
      <span data-tip={view.owner()?.root}>
        {view.scope === "workspace" ? "This workspace's assets" : "Shared by every workspace"}
      </span>
    </div>
  )
}

/**
 * Lines and cards come from the same rows, keys and key handling but differ in measure. LongList
 * is told a row's height in pixels, so the 26 added for a card's name and the 4 added to its width
 * have to fit the styles. At a picture size of 160 a card's picture is 90 high, its row 116, and
 * its place 164 wide.
 */
function Files(props: { panel: Panel }) {
  const { panel } = props
  const { view, rows } = panel
  const isList = () => projectView() === "list"
  // A size of 100 gives lines of 40 with pictures of 36, which at 16:9 are 64 wide. listRowWidth
  // takes off the same 4 pixels, giving a least width of 64 + 210 + 538 = 812.
  const lineH = () => listRowH(iconSize())
  const tileH = () => Math.round((iconSize() * 9) / 16)
  // Does nothing until a LongList is mounted and hands over its own function. Changing between
  // list and cards mounts the other LongList, which replaces it.
  let scrollTo = (_: number) => {}

  // Gives -1 for a key that is missing or out of view; the caller raises that to 0, the start of
  // the list.
  const placeOf = (key: string | undefined) => rows().findIndex((row) => rowKey(row) === key)
  // What is at work stays in view while the others come and go; else what is found shows from its start.
  createEffect(on([panel.query, panel.kind], () => scrollTo(Math.max(0, placeOf(view.sel().at(-1)))), { defer: true }))
  // Depends on the rows as well as on the renaming, so a new bin whose row turns up later is
  // scrolled to once it is there.
  createEffect(() => {
    const place = rows().findIndex((row) => view.isRenaming(rowKey(row)))
    // Without this test the end of a renaming would scroll to the top, since no row is found then
    // and -1 becomes 0.
    if (view.renaming()) scrollTo(Math.max(0, place))
  })

  /** The arrow keys choose a file or a bin, and Enter opens it. All that is chosen here are files, never the film's clips. */
  function press(event: KeyboardEvent, list: HTMLElement): void {
    // Takes the files among the present rows: bins have no asset and drop out, and files inside
    // closed bins have no row to be found by.
    if (keysMatch(["a", "mod", "!shift"], event)) {
      event.preventDefault()
      event.stopPropagation()
      view.pick(rows().flatMap(({ asset }) => asset?.path ?? []))
      return
    }
    // Where the key moves to no other row, the element that has the focus stands in, which is how
    // Enter finds its row.
    const next = walkRows(event, list)
    const element = next ?? (event.target as HTMLElement)
    // A target without `data-row`, such as a sort button, matches no row, and its key is left
    // alone.
    const row = rows().find((row) => rowKey(row) === element.dataset.row)
    if (!row || !/^(Arrow|Enter)/.test(event.key)) return
    // At the end of the files the arrow keys don't go on to the film.
    event.preventDefault()
    event.stopPropagation()
    const { asset, bin } = row
    // Moving also selects. A file goes through the same `click` as with the pointer, event
    // included, so Shift with an arrow key extends the range from the anchor.
    if (next) {
      if (asset) panel.click(asset, event)
      else view.pickBin(bin!.id)
    } else if (event.key === "Enter") {
      // `use` finds the file again if it is offline, opens it in the Source monitor where it can,
      // and otherwise goes to its captions or adds it.
      if (asset) panel.use(asset)
      else view.enter(bin!.id)
      // The keys go on with what was opened.
      if (asset) element.blur()
      else list.focus()
    }
  }

  return (
    <div
      class={styles.files}
      style={{ "--line-height": `${lineH()}px`, "--row-min": isList() ? `${listRowWidth(iconSize())}px` : undefined }}
      on:click={({ target }) => {
        // A click beside the rows clears the selection. Rows and the sort header are left out, as
        // their clicks bubble up to here and would undo what was just picked.
        if (!(target as Element).closest('[data-row], [role="toolbar"]')) view.pick([])
      }}
      on:contextmenu={(event) => openContextMenu(event, bodyMenu(panel))}
      {...binTarget(panel, view.bin)}
    >
      <Show
        when={isList()}
        fallback={
          <LongList
            class={styles.cards}
            label="Files"
            role="listbox"
            onKeyDown={press}
            ref={(scroll) => (scrollTo = scroll)}
            rows={rows()}
            keyOf={(row) => view.idOf(rowKey(row))}
            rowPx={tileH() + 26}
            itemPx={iconSize() + 4}
            footer={<Hint panel={panel} />}
          >
            {(row) => <Card panel={panel} row={row()} height={tileH()} />}
          </LongList>
        }
      >
        <LongList
          class={styles.table}
          label="Files"
          role="listbox"
          onKeyDown={press}
          ref={(scroll) => (scrollTo = scroll)}
          rows={rows()}
          keyOf={(row) => view.idOf(rowKey(row))}
          rowPx={lineH()}
          header={
            <Show when={!isEmpty(view)}>
              <SortBy panel={panel} />
            </Show>
          }
          footer={<Hint panel={panel} />}
        >
          {(row) => <Line panel={panel} row={row()} height={lineH() - 4} />}
        </LongList>
      </Show>
    </div>
  )
}

/**
 * Asks about the whole library, not the bin being shown: an empty bin in a filled library keeps
 * its sort header and gets no hint to drop files.
 */
const isEmpty = (view: LibraryView) => view.assets().length === 0 && view.bins().length === 0

/**
 * The order is kept as text in the shell's settings and read back by the panel. A click on the
 * sorted column turns it round, "modified" into "-modified"; another column starts ascending.
 */
function SortBy(props: { panel: Panel }) {
  const { sort } = props.panel
  // The name isn't among COLUMNS because rows draw it by themselves. It has no width, so its
  // heading is given none.
  const columns: readonly { key: SortKey; label: string; width?: number; tooltip?: string }[] = [
    { key: "name", label: "Name" },
    ...COLUMNS,
  ]
  return (
    <div class={styles.head} role="toolbar" aria-label="Sort by">
      <For each={columns}>
        {({ key, label, width, tooltip }) => {
          const isSorted = () => sort().key === key
          const order = () => (sort().isDescending ? "descending" : "ascending")
          return (
            <button
              type="button"
              aria-pressed={isSorted()}
              aria-label={isSorted() ? `${label}, ${order()}` : label}
              data-tip={tooltip}
              style={{ width: width && `${width}px` }}
              onClick={() => setProjectSort(writeSort(nextSort(sort(), key)))}
            >
              {label}
              <Show when={isSorted()}>
                <Icon name={sort().isDescending ? "arrowDown" : "arrowUp"} size={12} />
              </Show>
            </button>
          )
        }}
      </For>
    </div>
  )
}

/**
 * At most one of the two shows, since the first needs a library without files and the second one
 * with some. Before the library has loaded, `view.data()` holds the first back, so no hint flashes
 * up.
 */
function Hint(props: { panel: Panel }) {
  const { view, isSearching, rows } = props.panel
  return (
    <>
      <Show when={view.data() && isEmpty(view)}>
        <Empty>{dropHint(view)}</Empty>
      </Show>
      <Show when={isSearching() && rows().length === 0 && view.assets().length > 0}>
        <Empty>No files match.</Empty>
      </Show>
    </>
  )
}

/**
 * The project's own files are linked, those of the other libraries copied, so the two texts must
 * not be swapped.
 */
function dropHint(view: LibraryView): string {
  if (view.scope === "project") return "Drop media here. Files are linked where they lie, never copied."
  const use = view.scope === "shared" ? "every workspace uses" : "its videos reuse"
  return `Drop media here to copy it into ${itsAssets(view)}, for a logo, intro or sound ${use}. The original stays where it is.`
}
