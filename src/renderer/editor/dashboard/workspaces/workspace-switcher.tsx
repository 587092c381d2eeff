/*
 * Renders the menu button that shows the open workspace's icon and name. Reading
 * `currentWorkspace` has the list fetched and followed if nobody asked for it before, so the
 * button says "Projects" until a workspace marked active arrives.
 */
import { Show } from "solid-js"
import { Icon } from "../../ui/icon"
import { MenuButton } from "../../ui/menu/menu-button"
import { WorkspaceIcon } from "./workspace-icon"
import { workspaceMenu } from "./workspace-menu"
import styles from "./workspace-switcher.module.css"
import { currentWorkspace } from "./workspaces"

/** Names the open workspace, and leads to the others. */
export function WorkspaceSwitcher() {
  return (
    <MenuButton class={styles.switcher} title="Switch workspace" minWidth={260} items={workspaceMenu}>
      <Show when={currentWorkspace()} fallback={<span>Projects</span>}>
        {(workspace) => (
          <>
            <WorkspaceIcon {...workspace()} size={24} />
            <span>{workspace().name}</span>
          </>
        )}
      </Show>
      <Icon name="chevronDown" size={14} />
    </MenuButton>
  )
}
