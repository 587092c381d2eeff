/** A heading this far below the top still counts as there. */
const NEAR_PX = 8

/** The section that is read now: the last one whose heading has come to the top, or else the first. */
export function currentSection<Id>(headings: readonly { id: Id; top: number }[], viewTop: number): Id | undefined {
  return (headings.findLast(({ top }) => top <= viewTop + NEAR_PX) ?? headings[0])?.id
}
