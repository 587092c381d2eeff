/*
 * Starts the editor window and keeps it on the page people left. Listeners, rooms and layout are
 * set up first, then the remembered route is restored, and only then is the interface rendered.
 * From there the route signal and the open project steer everything: effects remember each route
 * except settings, and close a project whose info disappears. When the page goes, the playhead and
 * the shown films are remembered for the next start.
 */
import { createEffect, For, on, onCleanup, onMount, Show } from "solid-js"
import { Dynamic, render } from "solid-js/web"
import { offerBundledFonts } from "../../fonts/load"
import { bridge } from "../../host/bridge"
import { rememberFilms } from "../../host/media/live/open-video"
import { currentProject } from "../commands/command"
import { installBrowserKeys } from "../commands/keys/browser-keys"
import { installGlobalKeys } from "../commands/keys/keymap"
import { installMenuKey } from "../commands/keys/menu-key"
import { installMouseFocus } from "../commands/keys/mouse-focus"
import { installRowFocus } from "../commands/keys/row-focus"
import { allRooms, offerRooms, pageNamed } from "../commands/room"
import { CommandSearch } from "../commands/search/command-search"
import { ShortcutsDialog } from "../commands/shortcuts/shortcuts-dialog"
import { restoreLayout } from "../layout/layout-memory"
import { searchOpen, shortcutsOpen } from "../layout/shell"
import { closeProject, enterProject, openProject } from "../project/open-project"
import { putFilmFirst } from "../project/picture/film-first"
import { listProjects } from "../project/project-info"
import { project, route, setRoute } from "../project/route"
import { followFileTroubles } from "../reports/file-troubles"
import { ask } from "../ui/dialog/ask"
import { installClosing } from "../ui/dialog/closing"
import { installDropOnEntry } from "../ui/drop-on-entry"
import { leadTo } from "../ui/lead-focus"
import { Overlays } from "../ui/overlays"
import { followUpdates } from "../updates/updates"
import { ActivityBar } from "./bars/activity-bar"
import { StatusBar } from "./bars/status-bar"
import { TitleBar } from "./bars/title-bar"
import styles from "./editor.module.css"
import { installInputLine } from "./input/input-line"
import { ProjectPage } from "./project-page/project-page"
import { ROOMS } from "./rooms"
import {
  endedOpening,
  forgetOpening,
  rememberedPlayhead,
  rememberedRoute,
  rememberPlayhead,
  rememberRoute,
} from "./route-memory"

/** The page that people work in. */
export function startEditor(root: HTMLElement): void {
  installInputLine()
  offerBundledFonts()
  offerRooms(ROOMS)
  restoreLayout()
  bridge.on("app:show-project", (id) => void openProject(id))
  followUpdates()
  followFileTroubles()
  // Runs up to its first await before the render below, so a remembered page other than a project
  // is already the route when the interface first appears. It needs the rooms offered above, since
  // it looks the page up by name.
  void restoreRoute()
  render(() => <Editor />, root)
  installClosing(() => bridge.invoke("app:close-window"))
  // What was typed counts when the window closes, as it does after a click elsewhere.
  addEventListener("beforeunload", () => document.activeElement instanceof HTMLElement && document.activeElement.blur())
  // The opening is forgotten even if no project is open. With a project but no mounted picture, an
  // empty list of films is remembered.
  addEventListener("pagehide", () => {
    forgetOpening()
    const open = project()
    if (!open) return
    rememberPlayhead(open.id, open.playhead.time())
    rememberFilms(open.picture.mount()?.media.shownFilms() ?? [])
  })
}

function Editor() {
  onMount(() => {
    // Each installer returns its own undo, which runs when the editor is disposed.
    onCleanup(installBrowserKeys())
    onCleanup(installGlobalKeys())
    onCleanup(installMouseFocus())
    onCleanup(installMenuKey())
    onCleanup(installRowFocus())
    onCleanup(installDropOnEntry())
  })
  // Settings are a visit: whoever restarts the app there goes on with their film.
  createEffect(on(route, (now) => now.name !== "settings" && rememberRoute(now), { defer: true }))
  // Reports once on leaving the project page, not on moves between other pages. Because of "on",
  // only the route triggers it; opening or closing a project does not.
  createEffect(
    on(route, (now, before) => {
      if (before?.name === "project" && now.name !== "project") project()?.report()
    }),
  )
  // An open project has keys of its own.
  createEffect(
    on(route, (now, before) => now.name !== "project" && now.name !== before?.name && leadTo("page"), {
      defer: true,
    }),
  )
  // Whoever removes a project, here or through an agent, leaves nothing to edit.
  createEffect(() => {
    const open = project()
    // The inner effect belongs to the outer one, so it ends when another project opens. Info that
    // has not arrived yet closes nothing: it must have been there and then gone.
    if (open) createEffect(on(open.info, (now, before) => before && !now && closeProject()))
  })
  // The Show is keyed, so another project gets a newly built page instead of reusing the old one.
  return (
    <div class={styles.window}>
      <TitleBar />
      <ActivityBar />
      <div class={styles.page} data-part="page">
        <Show keyed when={currentProject()} fallback={<Dynamic component={pageNamed(route().name)?.view} />}>
          {(open) => <ProjectPage project={open} />}
        </Show>
      </div>
      <StatusBar />
      <Show when={searchOpen()}>
        <CommandSearch more={() => allRooms().flatMap(({ entries }) => entries?.() ?? [])} />
      </Show>
      <Show when={shortcutsOpen()}>
        <ShortcutsDialog />
      </Show>
      <For each={allRooms()}>{({ dialogs }) => <Dynamic component={dialogs} />}</For>
      <Overlays />
    </div>
  )
}

/** Goes back to the page that the window was on. */
async function restoreRoute(): Promise<void> {
  const left = rememberedRoute()
  if (left && left.name !== "project" && pageNamed(left.name)) setRoute(left)
  if (left?.name !== "project") return
  const endedBefore = endedOpening() === left.id
  // A failed listing becomes undefined, which below means "not known": it neither closes the
  // project nor asks about it.
  const listing = listProjects(bridge).catch(() => undefined)
  if (!endedBefore) {
    rememberRoute(left)
    putFilmFirst()
    // Its folder is nearly always still there, and to ask first would take time.
    void enterProject(left.id, rememberedPlayhead(left.id)).catch(() => {})
  }
  const listed = await listing
  const found = listed?.find(({ id, available }) => id === left.id && available)
  // A project that is listed but not available counts as gone. The id is compared because another
  // project may have been opened during the wait.
  if (listed && !found && project()?.id === left.id) closeProject()
  // Something else may have been asked for meanwhile.
  if (!found || !endedBefore || route().name !== "projects" || project()) return
  // The effect in the editor skips the first route, so the projects page is recorded here, before
  // the question can be left unanswered.
  rememberRoute(route())
  const isOpened = await ask({
    title: `Open ${found.name} again?`,
    body: `Pelmor ended while it was opening ${found.name}, so it starts with your projects. If it happens again, undo the last change of its source, or ask whoever sent it to you.`,
    confirm: "Open",
    cancel: "Show Projects",
  })
  // Checked again, since people can move on while the question is open.
  if (isOpened && route().name === "projects" && !project()) await enterProject(left.id, rememberedPlayhead(left.id))
}
