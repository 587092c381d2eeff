/*
 * Maps the channels that begin with `chat:` to the parts of `Chats` that do the work. Nearly all
 * entries pass their arguments straight on, and no state is kept here. Sending is the exception:
 * what a window hands in goes through `readMessage` first, which rebuilds it field by field before
 * `turns` gets it.
 */
import type { ChatPatch, NewChat, ReviewSettings, SendMessage, ViewerContext } from "../../shared/chat/chat"
import type { HarnessId, RequestResponse } from "../../shared/chat/transcript"
import { invalidInput } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import type { Dialogs } from "../../shell/shell"
import type { Chats } from "./chats"
import type { ChangesAction } from "./checkpoints/checkpoints"

/** What windows do with chats. They hear of all that happens there in `chat:event`. */
export function chatHandlers({ chats }: { chats: Chats }, dialogs: Pick<Dialogs, "open">) {
  const { harnesses, store, turns, checkpoints, reviews } = chats
  return {
    /** What is known of the agent programs just now; what a fresh look finds comes as `chat:harnesses`. */
    "chat:harnesses": (refresh?: boolean) => {
      // Not awaited, so the window gets the list as it stands at once and isn't held up by slow
      // programs. A failed probe is swallowed, since nobody waits for it here and it would
      // otherwise surface as an unhandled rejection. Only a real `true` asks for a fresh look.
      harnesses.probeAll(refresh === true).catch(() => {})
      void harnesses.lookForGaps()
      return harnesses.list()
    },
    "chat:probe": async (id?: HarnessId) => (id ? harnesses.probe(id, true) : harnesses.probeAll(true)),

    "chat:list": () => chats.list(),
    "chat:open": (chat: string) => store.open(chat),
    "chat:events": async (chat: string) => (await store.open(chat)).items,
    "chat:create": (options: NewChat) => chats.create(options),
    "chat:update": (chat: string, patch: ChatPatch) => chats.update(chat, patch),
    "chat:remove": (chat: string) => chats.remove(chat),

    "chat:send": (chat: string, message: SendMessage | string) => turns.send(chat, readMessage(message)),
    "chat:respond": (chat: string, request: string, response: RequestResponse) =>
      turns.respond(chat, request, response),
    "chat:interrupt": (chat: string) => chats.interrupt(chat),
    "chat:attach-image": (data: Uint8Array, mediaType: string) => chats.attachments.paste(data, mediaType),
    "chat:pick-files": () => dialogs.open({ pick: "files", title: "Attach files" }),

    "chat:changes": (chat: string, item: string, action: ChangesAction) => checkpoints.apply(chat, item, action),
    "chat:change-diff": (chat: string, item: string, path: string) => checkpoints.diff(chat, item, path),

    "chat:review": (chat: string) => reviews.request(chat),
    "chat:review-cancel": (chat: string) => reviews.cancel(chat),
    "chat:review-settings": () => reviews.settings(),
    "chat:set-review-settings": (patch: Partial<ReviewSettings>) => reviews.change(patch),
  }
}

/** Only the app itself hands on reviews and briefs. */
function readMessage(given: unknown): SendMessage {
  // A bare string is taken as a message with only a text, so both forms go through the same
  // checks.
  const message = typeof given === "string" ? { text: given } : given
  if (!isRecord(message) || typeof message.text !== "string") throw invalidInput("Write a message first.")
  const { text, attachments, viewer, steer } = message
  // Builds a new object from the four known fields, so any other field that a window sends is
  // dropped here. Spreading `false` adds nothing, which leaves a field absent instead of
  // undefined. Attachments that aren't strings are filtered out, and `steer` counts only when it
  // is exactly true.
  return {
    text,
    ...(Array.isArray(attachments) && { attachments: attachments.filter((path) => typeof path === "string") }),
    ...(isRecord(viewer) && { viewer: viewer as unknown as ViewerContext }),
    ...(steer === true && { steer }),
  }
}
