import { join } from "node:path"
import { REVIEW_HARNESSES, type ReviewHarness, type ReviewSettings } from "../../../shared/chat/chat"
import type { HarnessId } from "../../../shared/chat/transcript"
import { isRecord } from "../../../shared/is-record"
import { readAppState, writeAppState } from "../../files/app-state/app-state"
import { ifUnreadable } from "../../files/if-missing"

const fileIn = (dir: string) => join(dir, "review.json")

const canReview = (harness: unknown): harness is ReviewHarness => REVIEW_HARNESSES.some((id) => id === harness)

/** Whatever the file holds, or a window sends, makes valid settings. */
export function normalizeSettings(given: unknown): ReviewSettings {
  const { auto, harness } = Object(given) as Record<string, unknown>
  return { auto: auto !== false, harness: canReview(harness) ? harness : "auto" }
}

/** As long as nobody can say whether the person wants reviews, none begins by itself. */
export const readReviewSettings = async (dir: string) =>
  normalizeSettings(await readAppState(fileIn(dir), {}, isRecord).catch(ifUnreadable({ auto: false })))

export function writeReviewSettings(dir: string, settings: ReviewSettings): Promise<void> {
  return writeAppState(fileIn(dir), JSON.stringify(settings, null, 1))
}

/** Whom to ask for a review, the best first: by itself the chat's own agent program, if that can review. */
export function reviewOrder({ harness }: ReviewSettings, own: HarnessId): readonly ReviewHarness[] {
  if (harness !== "auto") return [harness]
  return canReview(own) ? [own, ...REVIEW_HARNESSES.filter((id) => id !== own)] : REVIEW_HARNESSES
}
