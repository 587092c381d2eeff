/*
 * Lays projects and their videos out on the days of a week or a month, with the undated projects
 * below. An anchor day and the stored view decide the days, the title and how far the arrows go.
 * Entries are grouped by day in one memo, and each cell looks up its own. Drops on a cell or on
 * the undated section meet in one function, which works out the new date and hands it to
 * `moveDate`. No dates are kept here, so a move shows once the parent passes changed projects.
 */
import { createMemo, createSignal, For, Index, Show } from "solid-js"
import { STAGE_LABELS } from "../../../../shared/plan/plan"
import { planDay } from "../../../../shared/plan/publish-date"
import { Button, IconButton } from "../../ui/buttons/button"
import { Segments } from "../../ui/buttons/segments"
import { NameEdit } from "../../ui/fields/text/name-edit"
import type { MenuEntry } from "../../ui/menu/entries"
import { MenuButton } from "../../ui/menu/menu-button"
import { createStored } from "../../ui/stored"
import { sortProjects } from "../list/sort-projects"
import { formatDay, locale, today } from "../plan/days"
import { moveDate } from "../plan/save-plan"
import type { ProjectRow } from "../projects"
import { byDay, entriesOf, entryName, movedTo, type Video } from "./by-day"
import styles from "./calendar.module.css"
import { CalendarItem } from "./calendar-item"
import { takesProjects } from "./project-drag"
import { type CalendarView, firstDayOfWeek, periodTitle, shiftAnchor, viewDays, weekdayNames } from "./weeks"

/** More than these on a day of a month stand behind "+N more". */
const MONTH_ROWS = 3
const UNDATED_ROWS = 12

const isView = (value: unknown): value is CalendarView => value === "week" || value === "month"
/**
 * Outside the component, so the choice outlives it when the page turns to the list and back.
 */
const [view, setView] = createStored<CalendarView>("pelmor:calendar-view", "month", isView)

interface CalendarProps {
  projects: readonly ProjectRow[]
  onOpen: (project: ProjectRow) => void
  onMenu: (event: MouseEvent, project: ProjectRow, video?: Video) => void
  /** The id of the project whose name is being typed. */
  renaming: string | null
  /** Hears no name when the person gave up. */
  onRename: (project: ProjectRow, name?: string) => void
}

/** The days on which projects go out, and those that have none yet. A project is moved by dragging it to another day. */
export function Calendar(props: CalendarProps) {
  // Read once, as the component is made: an open calendar keeps its first day of the week.
  const firstDay = firstDayOfWeek(locale())
  // Some day within the shown period, not always its first. It stays when the view changes, so a
  // month reached by the arrows turns into the week of its 1st.
  const [anchor, setAnchor] = createSignal(today())
  const days = createMemo(() => viewDays(anchor(), view(), firstDay))
  const planned = createMemo(() => byDay(entriesOf(props.projects)))
  // Goes by the project's own date, so one with dated videos can stand here too. Published
  // projects without a date are left out. The order is by last opened, whatever the list is sorted
  // by.
  const undated = createMemo(() => {
    const isOpen = ({ plan }: ProjectRow) => !planDay(plan?.publishAt) && plan?.stage !== "published"
    return sortProjects(props.projects.filter(isOpen), "opened")
  })
  const title = () => periodTitle(anchor(), view(), firstDay, locale())
  // Compares year and month as text, such as "2026-11".
  const isInMonth = (day: string) => day.slice(0, 7) === anchor().slice(0, 7)
  const showsToday = () => (view() === "week" ? days().includes(today()) : isInMonth(today()))

  /** Without a day the project's date is taken away. */
  function drop(id: string, day: string | null, scene?: string): void {
    // The id comes with the drag, and its project may be missing from the filtered ones. Then, or
    // when a scene has no video, nothing is moved.
    const project = props.projects.find((project) => project.id === id)
    const video = project?.videos?.find((video) => video.scene === scene)
    if (!project || (scene !== undefined && !video)) return
    // A video's own date counts before the project's. Null stands for no date, so that it compares
    // with `next` below.
    const now = (video ?? project.plan)?.publishAt ?? null
    // A null day stays null and clears the date. Otherwise the time of day is kept where there is
    // one.
    const next = day && movedTo(now ?? undefined, day)
    // Back on its own day, a change that YouTube never heard of is taken back.
    if (next !== now || (video ?? project).movesTo !== undefined) void moveDate(id, next, scene)
  }

  const more = (projects: readonly (ProjectRow & { video?: Video })[]) => (): MenuEntry[] =>
    projects.map((project) => ({
      label: entryName(project),
      hint: project.plan?.stage && STAGE_LABELS[project.plan.stage],
      disabled: !project.available,
      run: () => props.onOpen(project),
    }))

  // The name box takes the place of the project's own entry alone. Entries of its videos stay
  // buttons, or several boxes for one name could be open at once.
  const item = (project: ProjectRow & { video?: Video }, isRoomy = false) => (
    <Show
      when={props.renaming === project.id && !project.video}
      fallback={
        <CalendarItem
          project={project}
          isRoomy={isRoomy}
          onOpen={() => props.onOpen(project)}
          onMenu={(event) => props.onMenu(event, project, project.video)}
        />
      }
    >
      <div class={styles.renaming}>
        <NameEdit isPlain label="Project name" name={project.name} onEnd={(name) => props.onRename(project, name)} />
      </div>
    </Show>
  )

  // `Index` keeps the cells and changes the day that each stands for, so `day` has to be read anew
  // wherever it is used.
  function Day(day: () => string) {
    const all = () => planned().get(day()) ?? []
    const isFull = () => view() === "month" && all().length > MONTH_ROWS
    // The "+N more" button takes up a row itself: three entries all show, while five show two and
    // "+3 more".
    const shown = () => (isFull() ? all().slice(0, MONTH_ROWS - 1) : all())
    // The month is named on the 1st and at the start of a week: "Nov 9", then just "10".
    const startsMonth = () => day().endsWith("-01") || (view() === "week" && day() === days()[0])
    return (
      // biome-ignore lint/a11y/useSemanticElements: a table's cell can't be laid out like this.
      <div
        role="gridcell"
        tabIndex={-1}
        class={styles.day}
        aria-label={formatDay(day(), locale(), { weekday: "long", day: "numeric", month: "long" })}
        data-today={day() === today() ? "" : undefined}
        data-past={day() < today() ? "" : undefined}
        data-outside={view() === "month" && !isInMonth(day()) ? "" : undefined}
        {...takesProjects((id, scene) => drop(id, day(), scene))}
      >
        <span class={styles.number}>
          {formatDay(day(), locale(), { day: "numeric", month: startsMonth() ? "short" : undefined })}
        </span>
        <For each={shown()}>{(project) => item(project, view() === "week")}</For>
        <Show when={isFull()}>
          <MenuButton class={styles.more} title={`All ${all().length} projects of this day`} items={more(all())}>
            +{all().length - shown().length} more
          </MenuButton>
        </Show>
      </div>
    )
  }

  return (
    <section class={styles.calendar} aria-label="Publishing calendar">
      <header>
        <IconButton icon="chevronLeft" label={`Previous ${view()}`} onClick={() => setAnchor(shift(-1))} />
        <IconButton icon="chevronRight" label={`Next ${view()}`} onClick={() => setAnchor(shift(1))} />
        <Button disabled={showsToday()} onClick={() => setAnchor(today())}>
          Today
        </Button>
        <h2 aria-live="polite">{title()}</h2>
        <Segments
          label="Calendar range"
          options={[
            { value: "week", label: "Week" },
            { value: "month", label: "Month" },
          ]}
          value={view()}
          onPick={setView}
        />
      </header>
      {/* biome-ignore lint/a11y/useSemanticElements: a table can't be laid out like this. */}
      <div class={styles.grid} role="grid" aria-label={title()} data-view={view()}>
        <For each={weekdayNames(firstDay, locale())}>{(name) => <span class={styles.weekday}>{name}</span>}</For>
        <Index each={days()}>{Day}</Index>
      </div>
      <section class={styles.undated} aria-label="No date" {...takesProjects((id, scene) => drop(id, null, scene))}>
        <h3>No date</h3>
        <For
          each={undated().slice(0, UNDATED_ROWS)}
          fallback={<p>Every project in progress has a day. Drag one here to clear its date.</p>}
        >
          {(project) => item(project)}
        </For>
        <Show when={undated().length > UNDATED_ROWS}>
          <MenuButton class={styles.more} title="More without a date" items={more(undated().slice(UNDATED_ROWS))}>
            +{undated().length - UNDATED_ROWS} more
          </MenuButton>
        </Show>
      </section>
    </section>
  )

  // Declared after the return, which works because function declarations are hoisted. One step is
  // seven days or a month, by the current view.
  function shift(by: 1 | -1): string {
    return shiftAnchor(anchor(), view(), by)
  }
}
