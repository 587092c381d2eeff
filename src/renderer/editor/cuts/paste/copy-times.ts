import { round } from "../../../../shared/numbers"
import type { Props } from "../../../../shared/source/edits"
import type { ClipboardItem } from "../../elements/clipboard"

/** What a copy says of its times, to be seen from `start` on. They are written on the clock of what it goes into. */
export function copyTimes(
  { span, ends, lead = 0 }: Pick<ClipboardItem, "span" | "ends" | "lead">,
  start: number,
  onClock: (time: number) => number = round,
): Props {
  if (!span) return {}
  return { start: onClock(start - lead), ...(ends && { end: onClock(start + span[1] - span[0]) }) }
}
