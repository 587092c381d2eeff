import type { ChangesItem } from "../../../shared/chat/transcript"
import { Failure } from "../../../shared/failure"

export type ChangesAction = "keep" | "undo" | "redo"

export class Checkpoints {
  async apply(_chat: string, _item: string, _action: ChangesAction): Promise<ChangesItem> {
    throw new Failure("unavailable", "Turns can't be undone yet.")
  }

  /** The unified diff of one file; null when it is too big to draw. */
  async diff(_chat: string, _item: string, _path: string): Promise<{ patch: string | null }> {
    throw new Failure("unavailable", "Turns can't be undone yet.")
  }
}
