/*
 * Draws the Projects page and joins its parts: the listing is cut down to the open workspace, then
 * filtered, then shown as a sorted list or a calendar. Both views share the same functions for
 * opening, renaming and the row menu. That menu sets signals here, which open the name box, the
 * plan editor or the labels dialog. The listing itself lives outside the component and is
 * refreshed on mount and whenever the host tells of a change.
 */
import { createMemo, createSignal, Match, onCleanup, onMount, Show, Switch } from "solid-js"
import { bridge } from "../../host/bridge"
import { openResearch } from "../chat/open-research"
import { openProject } from "../project/open-project"
import { Button } from "../ui/buttons/button"
import { LongList } from "../ui/lists/long-list"
import { openContextMenu } from "../ui/menu/context-menu"
import { Select } from "../ui/menu/select"
import { Empty } from "../ui/notices/empty"
import { createStored } from "../ui/stored"
import type { Video } from "./calendar/by-day"
import { Calendar } from "./calendar/calendar"
import styles from "./dashboard.module.css"
import { LabelsDialog } from "./labels/labels-dialog"
import { openFolder, renameProject } from "./list/project-changes"
import { ProjectItem, ROW_PX } from "./list/project-item"
import { rowMenu } from "./list/row-menu"
import { type ProjectSort, sortProjects } from "./list/sort-projects"
import { FileDrop } from "./new-project/file-drop"
import { askNewProject } from "./new-project/new-project"
import { type DashboardView, PlanBar } from "./plan/plan-bar"
import { PlanEditor } from "./plan/plan-editor"
import { filterByPlan, NO_FILTER, type PlanFilter, pruneFilter } from "./plan/plan-filter"
import { listFailure, listing, type ProjectRow, refreshProjects } from "./projects"
import { Examples } from "./start/examples"
import { FirstRun } from "./start/first-run"
import { WorkspaceSwitcher } from "./workspaces/workspace-switcher"
import { inWorkspace } from "./workspaces/workspaces"

const isSort = (value: unknown): value is ProjectSort => value === "opened" || value === "name"
/**
 * Sort and view are stored, while the filter below starts empty each time the page is made.
 */
const [sort, setSort] = createStored<ProjectSort>("pelmor:sort", "opened", isSort)
const isView = (value: unknown): value is DashboardView => value === "list" || value === "calendar"
const [view, setView] = createStored<DashboardView>("pelmor:dashboard-view", "list", isView)

const SORTS = [
  { value: "opened", label: "Last opened" },
  { value: "name", label: "Name" },
] as const

/** The Projects page: the films of the open workspace, and what is planned for them. */
export function Dashboard() {
  const [filter, setFilter] = createSignal<PlanFilter>(NO_FILTER)
  const [renaming, setRenaming] = createSignal<string | null>(null)
  // The place where the menu was opened is kept with the project, so that the plan editor can open
  // there too.
  const [planned, setPlanned] = createSignal<{ id: string; video?: Video; x: number; y: number } | null>(null)
  const [labelsOpen, setLabelsOpen] = createSignal(false)

  onMount(() => {
    // Loads once by itself, since the event tells only of later changes.
    void refreshProjects()
    onCleanup(bridge.on("project:list-changed", refreshProjects))
    // A plan may have been written by hand while the window was away.
    const refreshPlans = () => void bridge.invoke("project:refresh-plans").catch(() => {})
    // Adding and removing need the same function object, so it has a name. Without the cleanup
    // each visit to the page would leave another listener on the window.
    addEventListener("focus", refreshPlans)
    onCleanup(() => removeEventListener("focus", refreshPlans))
  })

  const workspace = () => listing()?.workspace
  // Gives an empty list until the listing is there, so callers need no check of their own.
  const labelsIn = (workspace: string | undefined) => listing()?.labels[workspace ?? ""] ?? []
  // A project that names no workspace takes the labels of the open one.
  const labelsOf = (project: ProjectRow) => labelsIn(project.workspace ?? workspace())
  // Worked out from the picked filter and the current labels, so a change of either is followed
  // without writing to the signal.
  const activeFilter = createMemo(() => pruneFilter(filter(), labelsIn(workspace())))
  const own = createMemo(() => inWorkspace(listing()?.projects ?? [], workspace()))
  const kept = createMemo(() => filterByPlan(own(), activeFilter()))
  // Made from all of the workspace's projects, not from the filtered ones: the plan editor stays
  // open when an edit takes its project out of the filter.
  const byId = createMemo(() => new Map(own().map((project) => [project.id, project])))
  // Sorted for the list alone. The calendar gets `kept` and puts things in order by day itself.
  const shown = createMemo(() => sortProjects(kept(), sort()))

  const open = ({ id }: ProjectRow) => void openProject(id)

  const menu = (project: ProjectRow, x: number, y: number, video?: Video) =>
    rowMenu(project, labelsOf(project), {
      rename: () => setRenaming(project.id),
      plan: () => setPlanned({ id: project.id, video, x, y }),
      labels: () => setLabelsOpen(true),
    })

  function openMenu(event: MouseEvent, project: ProjectRow, video?: Video): void {
    const { left, bottom } = (event.currentTarget as Element).getBoundingClientRect()
    // Asked for by key there is no pointer to open it at.
    const isByKey = event.button === -1
    // The row stands in for the pointer: with its left at 10 and its bottom at 200, the menu opens
    // at 50, 200.
    const [x, y] = isByKey ? [left + 40, bottom] : [event.clientX, event.clientY]
    openContextMenu(event, menu(project, x, y, video), { x, y })
  }

  // The box closes first, whether or not there is a name. Undefined means that the person gave up;
  // an empty string would still go on to `renameProject`.
  function rename(project: ProjectRow, name?: string): void {
    setRenaming(null)
    if (name !== undefined) void renameProject(project, name)
  }

  // The first `Match` that holds wins, so their order counts. Without a listing there is only its
  // failure to show. An empty workspace comes before both views, or it would seem that the filters
  // hide everything. The calendar comes before the "no match" notice, so it keeps its days, and
  // its undated section as a drop target, even when a filter leaves nothing.
  return (
    <FileDrop class={styles.page}>
      <header>
        <WorkspaceSwitcher />
        <div class={styles.actions}>
          <Show when={own().length > 0}>
            <Select title="Sort" value={sort()} options={SORTS} onChange={setSort} />
          </Show>
          <Button tip="Find video topics for this workspace" onClick={() => openResearch()}>
            Research Topics
          </Button>
          <Button onClick={openFolder}>Open Folder…</Button>
          <Button kind="primary" onClick={askNewProject}>
            New Project
          </Button>
        </div>
      </header>
      <Show when={own().length > 0}>
        <div class={styles.bar}>
          <PlanBar
            labels={labelsIn(workspace())}
            filter={activeFilter()}
            onFilter={setFilter}
            view={view()}
            onView={setView}
            onEditLabels={() => setLabelsOpen(true)}
            shown={kept().length}
            total={own().length}
          />
        </div>
      </Show>
      <Switch>
        <Match when={!listing()}>
          <Empty>{listFailure()}</Empty>
        </Match>
        <Match when={own().length === 0}>
          <FirstRun />
        </Match>
        <Match when={view() === "calendar"}>
          <Calendar projects={kept()} onOpen={open} onMenu={openMenu} renaming={renaming()} onRename={rename} />
        </Match>
        <Match when={shown().length === 0}>
          <Empty
            icon="filter"
            title="No projects match these filters."
            action={<Button onClick={() => setFilter(NO_FILTER)}>Clear Filters</Button>}
          />
        </Match>
        <Match when={true}>
          <LongList
            class={styles.list}
            label="Projects"
            rows={shown()}
            keyOf={({ id }) => id}
            rowPx={ROW_PX}
            footer={<Examples />}
          >
            {(project) => (
              <ProjectItem
                project={project()}
                labels={labelsOf(project())}
                isRenaming={renaming() === project().id}
                onRename={(name) => rename(project(), name)}
                onOpen={() => open(project())}
                onMenu={(event) => openMenu(event, project())}
                menu={({ left, bottom }) => menu(project(), left, bottom)}
              />
            )}
          </LongList>
        </Match>
      </Switch>
      <Show when={byId().get(planned()?.id ?? "")}>
        {(project) => (
          <PlanEditor
            project={project()}
            labels={labelsOf(project())}
            {...planned()!}
            video={project().videos?.find(({ scene }) => scene === planned()?.video?.scene) ?? planned()?.video}
            onClose={() => setPlanned(null)}
            onEditLabels={() => {
              // Clears the planned project first, so that the editor is gone before the dialog
              // stands in its place.
              setPlanned(null)
              setLabelsOpen(true)
            }}
          />
        )}
      </Show>
      <Show when={labelsOpen() && workspace()}>
        {(id) => (
          <LabelsDialog
            workspace={id()}
            labels={labelsIn(id())}
            projects={listing()!.projects}
            onClose={() => setLabelsOpen(false)}
          />
        )}
      </Show>
    </FileDrop>
  )
}
