import type { SendMessage, Sent } from "../../shared/chat/chat"
import type { RequestResponse } from "../../shared/chat/transcript"
import { Failure } from "../../shared/failure"
import type { Chat } from "./chat-store"

export class Turns {
  async send(_id: string, _message: SendMessage): Promise<Sent> {
    throw new Failure("unavailable", "Chats don't run agents yet.")
  }

  async interrupt(_id: string): Promise<boolean> {
    return false
  }

  respond(_chat: Chat, _request: string, _response: RequestResponse): boolean {
    return false
  }

  async closeSession(_chat: Chat): Promise<void> {}
}
