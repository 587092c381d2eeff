// How a review's findings read.

import type { ReviewFinding } from "../../../../shared/chat/transcript"

/** The moment of a finding, to a tenth of a second. */
export function findingTime(time: number | null): string {
  if (time === null) return "Whole edit"
  const tenths = Math.round(time * 10)
  const seconds = (tenths % 600) / 10
  return `${Math.floor(tenths / 600)}:${seconds < 10 ? "0" : ""}${seconds}`
}

/** What matters most first, then in the order of the film. */
export function orderedFindings(findings: readonly ReviewFinding[]): ReviewFinding[] {
  const rank = ({ severity }: ReviewFinding) => (severity === "major" ? 0 : 1)
  return findings.toSorted((a, b) => rank(a) - rank(b) || (a.time ?? -1) - (b.time ?? -1))
}

export function findingCount(findings: readonly ReviewFinding[]): string {
  return (["major", "minor"] as const)
    .map((severity) => [findings.filter((finding) => finding.severity === severity).length, severity] as const)
    .filter(([count]) => count > 0)
    .map(([count, severity]) => `${count} ${severity}`)
    .join(", ")
}
