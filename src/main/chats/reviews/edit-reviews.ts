import type { ReviewSettings } from "../../../shared/chat/chat"
import type { ReviewItem } from "../../../shared/chat/transcript"
import { Failure } from "../../../shared/failure"

export class EditReviews {
  async request(_chat: string): Promise<ReviewItem> {
    throw new Failure("unavailable", "There are no reviews yet.")
  }

  async cancel(_chat: string): Promise<boolean> {
    return false
  }

  async settings(): Promise<ReviewSettings> {
    return { auto: true, harness: "auto" }
  }

  async change(_patch: Partial<ReviewSettings>): Promise<ReviewSettings> {
    return this.settings()
  }
}
