import { CutPart, type SceneNode } from "../../../runtime/scene/node"
import { round } from "../../../shared/numbers"
import type { FindingCode, Issue, Range } from "../../../shared/worker/findings"

export interface Finding extends Issue {
  /** The element that it is about. */
  about?: SceneNode
}

export const warning = (code: FindingCode, message: string, about?: SceneNode): Finding => ({
  code,
  severity: "warning",
  message,
  about,
})

export const error = (code: FindingCode, message: string, about?: SceneNode): Finding => ({
  ...warning(code, message, about),
  severity: "error",
})

export const rounded = ({ start, end }: Range): Range => ({ start: round(start), end: round(end) })

/** Tells each mistake once, however many parts of a cut clip or elements of a loop show it. */
export function issuesFrom(findings: readonly Finding[]): Issue[] {
  const issues = new Map<string, Issue>()
  for (const { about, ...issue } of findings) {
    const node = about ? writtenAs(about) : issue.node
    // Each element of a loop has times of its own, and what follows from them comes behind the comma.
    const isTimed = issue.code === "timing-warning"
    const wording = isTimed ? /^[^,]*/.exec(issue.message)![0].replace(/[\d.]+/g, "") : issue.message
    const mistake = JSON.stringify([issue.code, wording, node])
    const told = issues.get(mistake)
    if (!told) issues.set(mistake, { ...issue, node: about?.source ?? node })
    else if (about instanceof CutPart) told.node = node
    if (told?.ranges && issue.ranges) told.ranges.push(...issue.ranges)
  }
  return [...issues.values()]
}

/** The address of what the source writes once. */
function writtenAs(node: SceneNode): string | undefined {
  const { props } = node instanceof CutPart ? node.cut : node
  return typeof props.__source === "string" ? props.__source : node.source
}
