/*
 * Makes a clock from the project and hands it to the footer, which gets nothing else.
 */
import type { EditorProject } from "../project/editor-project"
import { MonitorFooter } from "./footer/monitor-footer"
import { createProgramClock } from "./footer/program-clock"

/** The Program monitor's footer. */
export function Transport(props: { project: EditorProject }) {
  return <MonitorFooter clock={createProgramClock(props.project)} />
}
