/*
 * Draws one row of the library, a file or a bin, as a line of the list or as a card. Line and Card
 * choose the drawing by whether the row has a bin; the drawings then take their behaviour from
 * fileProps or binProps, spread onto the outer element, and their name from Name. Clicks, drags
 * and menus go on to the panel and its view, which hold the selection, the open bins and the row
 * being renamed. The `data-row` key set here is what the list's key handling finds a row by.
 */
import { createSignal, For, Show } from "solid-js"
import type { Asset, Bin } from "../../../../../shared/media/library"
import { counted } from "../../../../../shared/numbers"
import { rename } from "../../../actions/library/rename"
import { dragAssets } from "../../../elements/asset-drag"
import { shortDuration } from "../../../elements/media-facts"
import { assetTag } from "../../../elements/place-media"
import { clipColor } from "../../../lanes/colors"
import { NameEdit } from "../../../ui/fields/text/name-edit"
import { Icon } from "../../../ui/icon"
import { openContextMenu } from "../../../ui/menu/context-menu"
import { binTarget, dragBin } from "../drops"
import type { LibraryPanel } from "../library"
import { assetMenu, binMenu } from "../menus"
import { type ListRow, rowKey } from "../order/bin-tree"
import { assetName } from "../order/sort-assets"
import { AssetThumb } from "./asset-thumb"
import { COLUMNS, columnText } from "./columns"
import { assetTip, numberedEnd } from "./file-texts"
import styles from "./rows.module.css"

/** A file or a bin, as a line of the list or as a card. `height` is that of its picture. */
interface RowProps {
  panel: LibraryPanel
  /**
   * Holds a bin or an asset. The bin is tested first, and a row without one is taken to have an
   * asset.
   */
  row: ListRow
  height: number
}

export const Line = (props: RowProps) => (
  <Show when={props.row.bin} fallback={<AssetLine {...props} asset={props.row.asset!} />}>
    {(bin) => <BinLine {...props} bin={bin()} />}
  </Show>
)

export const Card = (props: RowProps) => (
  <Show when={props.row.bin} fallback={<AssetCard {...props} asset={props.row.asset!} />}>
    {(bin) => <BinCard {...props} bin={bin()} />}
  </Show>
)

/**
 * Each level indents by 16 pixels: a file at depth 2 starts at 8 + 32 = 40, a bin at 4 + 32 = 36,
 * with its arrow button in front.
 */
function AssetLine(props: RowProps & { asset: Asset }) {
  const { panel } = props
  return (
    <div
      class={styles.line}
      style={{ "padding-left": `${8 + 16 * props.row.depth}px` }}
      {...fileProps(panel, props.asset)}
    >
      <i class={styles.chip} style={{ background: clipColor(assetTag(props.asset.kind)) }} />
      <AssetThumb project={panel.project} asset={props.asset} height={props.height} />
      <Name panel={panel} row={props.row} name={assetName(props.asset)} />
      <Licence asset={props.asset} />
      <For each={COLUMNS}>
        {({ key, width }) => <span style={{ width: `${width}px` }}>{columnText(props.asset, key)}</span>}
      </For>
    </div>
  )
}

/**
 * The item count takes the place of the first column, and one blank span stands for the rest, 74 +
 * 84 + 64 + 96 + 120 = 438 pixels, so a bin's line fills the same columns as a file's.
 */
function BinLine(props: RowProps & { bin: Bin }) {
  const { panel } = props
  const isOpen = () => panel.view.open().has(props.bin.id)
  return (
    <div
      class={styles.line}
      style={{ "padding-left": `${4 + 16 * props.row.depth}px` }}
      {...binProps(panel, props.bin)}
    >
      <button
        type="button"
        class={styles.twisty}
        tabIndex={-1}
        aria-expanded={isOpen()}
        aria-label={isOpen() ? "Collapse bin" : "Expand bin"}
        on:click={(event) => {
          // The row's own click would pick the bin as well, and its double-click would enter it;
          // the arrow is only to fold and unfold.
          event.stopPropagation()
          panel.view.toggleOpen(props.bin.id)
        }}
        on:dblclick={(event) => event.stopPropagation()}
      >
        <Icon name={isOpen() ? "chevronDown" : "chevronRight"} size={14} />
      </button>
      <Icon name="folder" />
      <Name panel={panel} row={props.row} name={props.bin.name} />
      <span style={{ width: `${COLUMNS[0]!.width}px` }}>{counted(panel.countIn(props.bin.id), "item")}</span>
      <span style={{ width: `${COLUMNS.slice(1).reduce((sum, { width }) => sum + width, 0)}px` }} />
    </div>
  )
}

/**
 * The length is drawn when shortDuration gives a text; a blank one leaves out the whole label.
 */
function AssetCard(props: RowProps & { asset: Asset }) {
  const { panel } = props
  return (
    <div class={styles.card} {...fileProps(panel, props.asset)}>
      <AssetThumb project={panel.project} asset={props.asset} height={props.height} />
      <p>
        <i class={styles.chip} style={{ background: clipColor(assetTag(props.asset.kind)) }} />
        <Name panel={panel} row={props.row} name={assetName(props.asset)} />
        <Show when={shortDuration(props.asset.probed?.duration)}>
          {(length) => <small class={styles.length}>{length()}</small>}
        </Show>
      </p>
    </div>
  )
}

/**
 * The folder's box is as high as a file card's picture, and the icon takes 0.6 of that: 54 pixels
 * for a height of 90.
 */
function BinCard(props: RowProps & { bin: Bin }) {
  const { panel } = props
  return (
    <div class={styles.card} {...binProps(panel, props.bin)}>
      <span class={styles.folder} style={{ height: `${props.height}px` }}>
        <Icon name="folder" size={0.6 * props.height} />
      </span>
      <p class={styles.binName}>
        <Name panel={panel} row={props.row} name={props.bin.name} />
        <small>{counted(panel.countIn(props.bin.id), "item")}</small>
      </p>
    </div>
  )
}

/** The name, or the field in which it is changed. */
function Name(props: { panel: LibraryPanel; row: ListRow; name: string }) {
  const { project, view } = props.panel
  const key = () => rowKey(props.row)
  // It shows at once, however long the renaming takes.
  const [typed, setTyped] = createSignal("")
  // A typed name stands in for the stored one until its renaming is done; an empty one lets the
  // stored name through.
  const name = () => typed() || props.name
  // Renamings of this row are chained on this promise, so a second one waits for the first to
  // finish.
  let earlier = Promise.resolve()

  function end(given?: string): void {
    // Comes first, so that the field closes both when a name was given and when the edit ended
    // without one.
    view.setRenaming(null)
    if (given === undefined) return
    const wanted = given.trim()
    setTyped(wanted)
    // The name that the file gets by then is the one to change.
    earlier = earlier.then(async () => {
      await rename(project, view, key(), wanted)
      // Cleared only if no newer name was typed meanwhile: when "A" is done while "B" waits, the
      // row goes on showing "B".
      if (typed() === wanted) setTyped("")
    })
  }

  return (
    <Show when={view.isRenaming(key())} fallback={<ShortName name={name()} />}>
      <NameEdit name={name()} onEnd={end} />
    </Show>
  )
}

/** Takes are told apart by the number at their end, so what stands before it gives way. */
function ShortName(props: { name: string }) {
  // "A001_C0042.mov" splits into "A001_C" and "0042.mov". Without a number the end is empty, and
  // the first span holds the whole name.
  const end = () => numberedEnd(props.name)
  return (
    <b>
      <span>{props.name.slice(0, props.name.length - end().length)}</span>
      {end()}
    </b>
  )
}

function Licence(props: { asset: Asset }) {
  // A file without rights gives undefined here, and no label is drawn.
  const license = () => props.asset.rights?.license
  const isUnknown = () => license() === "unknown"
  return (
    <Show when={license()}>
      <small class={styles.licence} data-unknown={isUnknown() ? "" : undefined}>
        {isUnknown() ? "Rights unknown" : license()}
      </small>
    </Show>
  )
}

/** What a file answers, however it is drawn. */
function fileProps(panel: LibraryPanel, asset: Asset) {
  // Shared by lines and cards, so a change here reaches both. The getters below read the view when
  // an attribute is applied, not when this object is built.
  const { view } = panel
  return {
    role: "option",
    tabIndex: -1,
    "data-row": asset.path,
    get "aria-selected"() {
      return view.isSelected(asset.path)
    },
    "data-offline": asset.offline && "",
    "data-tip": assetTip(asset),
    // Off while the name is being edited, so that a drag within the field doesn't carry the file
    // away.
    get draggable() {
      return !view.isRenaming(asset.path)
    },
    "on:click": (event: MouseEvent) => panel.click(asset, event),
    "on:dblclick"({ currentTarget }: MouseEvent): void {
      letGo(currentTarget)
      void panel.use(asset)
    },
    "on:contextmenu": (event: MouseEvent) => openContextMenu(event, assetMenu(panel, asset)),
    "on:dragstart"(event: DragEvent) {
      // The drag image is set first. `take` then makes an unselected file the whole selection,
      // whereas dragging one of three selected files carries all three.
      carryName(event)
      dragAssets(event.dataTransfer!, asset, panel.take(asset))
    },
  } as const
}

/** The arrow keys then step through what was opened, or through the film that the file was dragged to. */
const letGo = (row: EventTarget | null) => (row as HTMLElement).blur()

/** The name alone goes with the pointer: a whole line would hide where it lands. */
function carryName({ dataTransfer, currentTarget }: DragEvent): void {
  letGo(currentTarget)
  // Looks for the <b> that ShortName draws, so that element has to stay inside the row. The
  // negative offset puts the name 12 pixels to the right of the pointer.
  dataTransfer!.setDragImage((currentTarget as Element).querySelector("b")!, -12, 0)
}

/**
 * Bins carry the prefix "bin:" in their key, which keeps them apart from files, whose key is their
 * path. The same prefixed key is compared with the view's `renaming`, so both places have to
 * change together.
 */
function binProps(panel: LibraryPanel, bin: Bin) {
  const { view } = panel
  return {
    role: "option",
    tabIndex: -1,
    "data-row": `bin:${bin.id}`,
    // Compared with a single id, so at most one bin is marked, unlike files, of which several can
    // be selected.
    get "aria-selected"() {
      return view.pickedBin() === bin.id
    },
    get draggable() {
      return view.renaming() !== `bin:${bin.id}`
    },
    "on:click": () => view.pickBin(bin.id),
    "on:dblclick": () => view.enter(bin.id),
    "on:contextmenu": (event: MouseEvent) => openContextMenu(event, binMenu(panel, bin)),
    "on:dragstart"(event: DragEvent) {
      carryName(event)
      dragBin(event, bin)
    },
    ...binTarget(panel, () => bin.id),
  } as const
}
