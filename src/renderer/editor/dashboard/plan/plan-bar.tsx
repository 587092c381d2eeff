/*
 * Shows the controls above the projects: a menu for stages, one for labels, and the switch between
 * list and calendar. It keeps no state of its own; each choice builds a new filter from
 * props.filter and passes it to onFilter, and the parent's answer comes back through the props.
 * The count and the Clear button appear only while something is filtered.
 */
import { Show } from "solid-js"
import type { Label } from "../../../../shared/plan/labels"
import { STAGE_LABELS, STAGES } from "../../../../shared/plan/plan"
import { Button } from "../../ui/buttons/button"
import { Segments } from "../../ui/buttons/segments"
import { Icon } from "../../ui/icon"
import type { MenuEntry } from "../../ui/menu/entries"
import { MenuButton } from "../../ui/menu/menu-button"
import styles from "./plan-bar.module.css"
import { filterSummary, isFiltering, NO_FILTER, type PlanFilter, toggled } from "./plan-filter"
import { labelEntries } from "./save-plan"

export type DashboardView = "list" | "calendar"

interface PlanBarProps {
  /** Those of the open workspace. */
  labels: readonly Label[]
  /**
   * Replaced as a whole on each change and not altered in place, so NO_FILTER can be handed out as
   * a shared value.
   */
  filter: PlanFilter
  onFilter: (filter: PlanFilter) => void
  view: DashboardView
  onView: (view: DashboardView) => void
  onEditLabels: () => void
  /** How many projects the filter keeps, and how many there are. */
  shown: number
  total: number
}

/** Narrows the projects to what is planned, and shows them as a list or on a calendar. */
export function PlanBar(props: PlanBarProps) {
  // A stage is added if it isn't chosen and removed if it is: with "idea" chosen, picking
  // "editing" gives both, and picking "idea" again leaves "editing". The labels are carried over
  // untouched.
  const stageMenu = (): MenuEntry[] => [
    ...STAGES.map((stage) => ({
      label: STAGE_LABELS[stage],
      checked: props.filter.stages.includes(stage),
      run: () => props.onFilter({ ...props.filter, stages: toggled(props.filter.stages, stage) }),
    })),
    { separator: true },
    {
      label: "Any Stage",
      disabled: props.filter.stages.length === 0,
      // An empty list means no restriction, not that nothing matches.
      run: () => props.onFilter({ ...props.filter, stages: [] }),
    },
  ]

  // Without labels in the workspace labelEntries gives one disabled row, while "Edit Labels…"
  // below it still works, so the first label can be made from here.
  const labelMenu = (): MenuEntry[] => [
    ...labelEntries(props.labels, props.filter.labels, (name) =>
      props.onFilter({ ...props.filter, labels: toggled(props.filter.labels, name) }),
    ),
    { separator: true },
    {
      label: "Any Label",
      disabled: props.filter.labels.length === 0,
      run: () => props.onFilter({ ...props.filter, labels: [] }),
    },
    { label: "Edit Labels…", run: props.onEditLabels },
  ]

  return (
    <div class={styles.bar}>
      <Icon name="filter" />
      <Filter noun="Stage" chosen={props.filter.stages.map((stage) => STAGE_LABELS[stage])} items={stageMenu} />
      <Filter noun="Label" chosen={props.filter.labels} items={labelMenu} />
      <Show when={isFiltering(props.filter)}>
        <span>
          {props.shown} of {props.total}
        </span>
        <Button kind="quiet" onClick={() => props.onFilter(NO_FILTER)}>
          Clear
        </Button>
      </Show>
      <div class={styles.view}>
        <Segments
          label="View"
          options={[
            { value: "list", label: "List", icon: "list" },
            { value: "calendar", label: "Calendar", icon: "calendar" },
          ]}
          value={props.view}
          onPick={props.onView}
        />
      </div>
    </div>
  )
}

/**
 * The button reads "Stage" with nothing chosen, the name itself with one, and "2 stages" with two.
 * The items are passed as a function, not as a finished list.
 */
function Filter(props: { noun: "Stage" | "Label"; chosen: readonly string[]; items: () => MenuEntry[] }) {
  return (
    <MenuButton
      title={`Filter by ${props.noun.toLowerCase()}`}
      class={`${styles.filter} ${props.chosen.length > 0 ? styles.active : ""}`}
      items={props.items}
    >
      {filterSummary(props.noun, props.chosen)}
      <Icon name="chevronDown" size={12} />
    </MenuButton>
  )
}
