/*
 * Lays out the Source monitor: a tab with the clip's name, a menu of recent clips, the picture and
 * the footer with its clock. The parts share one source, looked up from the project, so opening a
 * clip from the menu or by a drop reaches them all through its signals.
 */
import { droppedAssets, hasAssets } from "../../../elements/asset-drag"
import type { EditorProject } from "../../../project/editor-project"
import { Tabs } from "../../../ui/buttons/tabs"
import type { MenuEntry } from "../../../ui/menu/entries"
import { MenuButton } from "../../../ui/menu/menu-button"
import { notify } from "../../../ui/toast"
import { MonitorFooter } from "../../footer/monitor-footer"
import { assetItem } from "../source-item"
import { sourceOf } from "../source-monitor"
import { createSourceClock } from "./source-clock"
import styles from "./source-panel.module.css"
import { SourcePicture } from "./source-picture"

/** The Source monitor, beside Program. */
export function SourcePanel(props: { project: EditorProject; width: number }) {
  // The project is read once and taken as fixed for the panel's life. The width stays on props,
  // where reading it in the markup keeps it live.
  const { project } = props
  const source = sourceOf(project)

  return (
    <section
      class={styles.source}
      aria-label="Source"
      data-place="source"
      data-focused={project.workplace.place() === "source" ? "" : undefined}
      style={{ width: `${props.width}px` }}
      on:dragover={allowAsset}
      on:drop={(event) => dropAsset(project, event)}
    >
      <div class={styles.tabs}>
        <Tabs
          label="Source clip"
          tabs={[{ id: "source", label: title(source.item()?.name), tip: source.item()?.name }]}
          chosen="source"
          onChoose={() => {}}
        />
        <MenuButton
          class={styles.menu}
          icon="menu"
          iconSize={14}
          title="Source menu"
          items={() => sourceMenu(project)}
        />
      </div>
      <SourcePicture project={project} />
      <MonitorFooter clock={createSourceClock(project)} />
    </section>
  )
}

const title = (name: string | undefined) => (name === undefined ? "Source" : `Source: ${name}`)

/**
 * Lists the recent clips, with the open one checked, and then the entries that close. The
 * separator comes only when there is something above it.
 */
function sourceMenu(project: EditorProject): MenuEntry[] {
  const { recent, item, open, close, closeAll } = sourceOf(project)
  const shown = item()
  // Both closing entries need an open clip; recent clips alone don't enable them.
  const disabled = shown === null
  return [
    ...recent().map((each): MenuEntry => {
      // Compared by key, so two clips of the same name are told apart.
      const isShown = each.key === shown?.key
      // Choosing the clip that is already open does nothing, rather than opening it anew.
      return { label: each.name, checked: isShown, run: () => isShown || open(each) }
    }),
    ...(recent().length > 0 ? [{ separator: true } as const] : []),
    { label: "Close", disabled, run: close },
    { label: "Close All", disabled, run: closeAll },
  ]
}

/**
 * A browser allows a drop only where dragover was prevented. Drags without assets return first and
 * keep their default.
 */
function allowAsset(event: DragEvent): void {
  if (!hasAssets(event)) return
  event.preventDefault()
  event.dataTransfer!.dropEffect = "copy"
}

function dropAsset(project: EditorProject, event: DragEvent): void {
  const dropped = droppedAssets(event)
  if (!dropped) return
  event.preventDefault()
  // A path that no library knows ends quietly, though the drop is already taken.
  const asset = project.libraries.knownAsset(dropped.path)
  if (!asset) return
  const item = assetItem(asset)
  // Being offline is told first, whatever the kind. The last message is for assets that assetItem
  // makes no item of.
  if (asset.offline) notify(`${asset.path} is offline, so the Source monitor cannot open it.`)
  else if (item) sourceOf(project).open(item)
  else notify(`The Source monitor cannot show ${asset.path}.`)
}
