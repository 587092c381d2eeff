import { createEffect, Match, on, onCleanup, onMount, Show, Switch } from "solid-js"
import { render } from "solid-js/web"
import { loadBundledFonts } from "../../fonts/load"
import { bridge } from "../../host/bridge"
import { prepareRealm } from "../../host/realm"
import { offerCommands } from "../commands/command"
import { offerBindings } from "../commands/keys/bindings"
import { installGlobalKeys } from "../commands/keys/keymap"
import { installMouseFocus } from "../commands/keys/mouse-focus"
import { CommandSearch } from "../commands/search/command-search"
import { ShortcutsDialog } from "../commands/shortcuts/shortcuts-dialog"
import { Dashboard } from "../dashboard/dashboard"
import { DashboardDialogs } from "../dashboard/dialogs"
import { workspaceEntries } from "../dashboard/workspaces/workspace-entries"
import { restoreLayout } from "../layout/layout-memory"
import { searchOpen, shortcutsOpen } from "../layout/shell"
import { sourceEntries } from "../monitor/source/source-entries"
import { closeProject, openProject, project, route } from "../project/open-project"
import { listProjects } from "../project/project-info"
import { installDropOnEntry } from "../ui/drop-on-entry"
import { Overlays } from "../ui/overlays"
import { ActivityBar } from "./bars/activity-bar"
import { StatusBar } from "./bars/status-bar"
import { TitleBar } from "./bars/title-bar"
import { COMMANDS } from "./commands"
import styles from "./editor.module.css"
import { KEYMAP } from "./keymap"
import { ProjectPage } from "./project-page/project-page"
import { rememberedRoute, rememberRoute } from "./route-memory"

/** The page that people work in. */
export function startEditor(root: HTMLElement): void {
  void loadBundledFonts()
  prepareRealm()
  offerCommands(COMMANDS)
  offerBindings(KEYMAP)
  restoreLayout()
  bridge.on("app:show-project", (id) => void openProject(id))
  void restoreRoute()
  render(() => <Editor />, root)
  // What was typed counts when the window closes, as it does after a click elsewhere.
  addEventListener("beforeunload", () => document.activeElement instanceof HTMLElement && document.activeElement.blur())
}

function Editor() {
  onMount(() => {
    onCleanup(installGlobalKeys())
    onCleanup(installMouseFocus())
    onCleanup(installDropOnEntry())
  })
  createEffect(on(route, (now) => rememberRoute(now), { defer: true }))
  createEffect(
    on(route, (now, before) => {
      if (before?.name === "project" && now.name !== "project") project()?.report()
    }),
  )
  // Whoever removes a project, here or through an agent, leaves nothing to edit.
  createEffect(() => {
    const open = project()
    if (open) createEffect(on(open.info, (now, before) => before && !now && closeProject()))
  })
  return (
    <div class={styles.window}>
      <TitleBar />
      <ActivityBar />
      <div class={styles.page}>
        <Switch fallback={<Dashboard />}>
          <Match keyed when={route().name === "project" && project()}>
            {(open) => <ProjectPage project={open} />}
          </Match>
        </Switch>
      </div>
      <StatusBar />
      <Show when={searchOpen()}>
        <CommandSearch more={() => [...workspaceEntries(), ...sourceEntries()]} />
      </Show>
      <Show when={shortcutsOpen()}>
        <ShortcutsDialog />
      </Show>
      <DashboardDialogs />
      <Overlays />
    </div>
  )
}

/** Opens the project that the window was on, unless something else was asked for meanwhile. */
async function restoreRoute(): Promise<void> {
  const left = rememberedRoute()
  if (left?.name !== "project") return
  const projects = await listProjects(bridge).catch(() => [])
  const isThere = projects.some(({ id, available }) => id === left.id && available)
  if (isThere && route().name === "projects" && !project()) await openProject(left.id)
}
