/*
 * Picks the agent program that runs a review by probing candidates one after another until one is
 * ready. If none is, the failure it throws depends on what was found: programs present but not
 * usable come first, then a wanted one that is missing, then none at all.
 */
import { REVIEW_HARNESSES, type ReviewHarness } from "../../../../shared/chat/chat"
import type { HarnessInfo } from "../../../../shared/chat/harness-info"
import { Failure } from "../../../../shared/failure"
import { harnessLabel } from "../../../harness/harnesses"
import type { HarnessRegistry } from "../../../harness/registry"

// Who reviews: the first agent program that is ready.

const NOTHING_CHANGED = "Nothing in the project changed."

export async function pickReviewHarness(
  harnesses: Pick<HarnessRegistry, "probe">,
  wanted?: ReviewHarness,
  order: readonly ReviewHarness[] = REVIEW_HARNESSES,
): Promise<ReviewHarness> {
  const installed: string[] = []
  // A wanted program is the only candidate; no other steps in for it.
  for (const id of wanted ? [wanted] : order) {
    const info = await harnesses.probe(id)
    const trouble = troubleOf(info)
    if (!trouble) return id
    // Only programs that are present are listed, since their trouble is something the user can
    // fix.
    if (info.status !== "not-installed") installed.push(`${info.label}: ${trouble}`)
  }
  if (installed.length > 0) {
    throw new Failure("unavailable", `No agent CLI is ready to review (${installed.join("; ")}).`, {
      advice: "Fix that and call review again, or tell the user this work had no independent review.",
    })
  }
  if (wanted) {
    const others = REVIEW_HARNESSES.filter((id) => id !== wanted).join(" or ")
    const instead = `Install it, or leave out harness to use ${others} if one is here.`
    throw new Failure("unavailable", `${harnessLabel(wanted)} is not installed.`, {
      advice: `${instead} ${NOTHING_CHANGED}`,
    })
  }
  throw new Failure("unavailable", "No agent CLI is installed, so there is nothing to run the review.", {
    advice:
      "Install Claude Code, OpenCode or Codex and call review again, or tell the user this work had no independent review. Retrying will not help.",
  })
}

function troubleOf({ id, status, detail, version = "0" }: HarnessInfo): string | undefined {
  // The probe's own detail is preferred, with the bare status in its place when there is none.
  if (status !== "ready") return detail ?? status
  // Older ones ignore the rules that keep a reviewer from changing anything.
  const isOld = id === "opencode" && Number.parseInt(version, 10) < 2
  // For OpenCode "1.4.2" parses to 1 and is refused, as is a missing version, which counts as 0.
  return isOld ? "a reviewer needs OpenCode 2.0 or later" : undefined
}
