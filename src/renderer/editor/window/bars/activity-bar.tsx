import { For, Show } from "solid-js"
import { currentProject } from "../../commands/command"
import { keysOf } from "../../commands/keys/bindings"
import { type Page, type Panel, pagesAt, panelsIn } from "../../commands/room"
import type { PanelDef } from "../../layout/panels"
import { isPanelShown, showPanel, togglePanel } from "../../layout/shell"
import { project, route, setRoute } from "../../project/route"
import { oneStop } from "../../ui/buttons/one-stop"
import { Icon, type IconName } from "../../ui/icon"
import styles from "./activity-bar.module.css"

/** Leads to the pages, and to the panels of the primary side bar. */
export function ActivityBar() {
  function showOrToggle({ id }: PanelDef): void {
    if (currentProject()) {
      togglePanel(id)
      return
    }
    setRoute({ name: "project", id: project()!.id })
    showPanel("left", id)
  }

  const isShown = ({ id }: PanelDef) => currentProject() !== undefined && isPanelShown("left", id)
  const isOffered = (panel: Panel) => isShown(panel) || panel.isWanted?.(project()!) !== false
  return (
    <nav ref={oneStop} class={styles.bar} aria-label="Pages and panels">
      <PageEntries place="over" />
      {/* As it stands, the first project would be held for as long as one is open. */}
      <Show when={Boolean(project())}>
        <For each={panelsIn("left").filter(isOffered)}>
          {(panel) => (
            <Entry
              icon={panel.icon}
              label={panel.title}
              keys={keysOf(panel.command)}
              isPressed={isShown(panel)}
              open={() => showOrToggle(panel)}
            />
          )}
        </For>
      </Show>
      <PageEntries place="under" />
      <div class={styles.gap} />
      <PageEntries place="end" />
    </nav>
  )
}

function PageEntries(props: Pick<Page, "place">) {
  return (
    <For each={pagesAt(props.place)}>
      {({ name, title, icon }) => (
        <Entry icon={icon} label={title} isPressed={route().name === name} open={() => setRoute({ name })} />
      )}
    </For>
  )
}

function Entry(props: { icon: IconName; label: string; keys?: string; isPressed: boolean; open: () => void }) {
  return (
    <button
      type="button"
      aria-label={props.label}
      aria-pressed={props.isPressed}
      data-tip={props.label}
      data-keys={props.keys}
      onClick={() => props.open()}
    >
      <Icon name={props.icon} size={21} />
    </button>
  )
}
