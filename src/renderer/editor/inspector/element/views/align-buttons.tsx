/*
 * Offers a button for each way to align or distribute the selection, and passes the chosen mode
 * with the project to align. The table holds what each button shows, and its order is the order on
 * the screen.
 */
import { For } from "solid-js"
import { type AlignMode, align, isDistribution } from "../../../actions/selection/align"
import { IconButton } from "../../../ui/buttons/button"
import type { IconName } from "../../../ui/icon"
import { useProperties } from "../../properties"

const MODES: readonly { mode: AlignMode; icon: IconName; label: string }[] = [
  { mode: "left", icon: "alignLeft", label: "Align left" },
  { mode: "hcenter", icon: "alignCenterH", label: "Align center horizontally" },
  { mode: "right", icon: "alignRight", label: "Align right" },
  { mode: "top", icon: "alignTop", label: "Align top" },
  { mode: "vcenter", icon: "alignCenterV", label: "Align center vertically" },
  { mode: "bottom", icon: "alignBottom", label: "Align bottom" },
  { mode: "hdist", icon: "distributeH", label: "Distribute horizontally" },
  { mode: "vdist", icon: "distributeV", label: "Distribute vertically" },
]

/** Lines up what is selected. Gaps can be evened out between three elements or more. */
export function AlignButtons() {
  const { project } = useProperties()
  // Two elements have a single gap between them, so there is nothing to even out: with two sources
  // selected the distributions are left out, with three they appear.
  const modes = () => MODES.filter(({ mode }) => project.selection.sources().length > 2 || !isDistribution(mode))
  return (
    <For each={modes()}>{({ mode, ...button }) => <IconButton {...button} onClick={() => align(project, mode)} />}</For>
  )
}
