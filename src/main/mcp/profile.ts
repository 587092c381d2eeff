// Who is at the other end of a session: an agent from outside, an in-app chat, or a reviewer that the app started.

import type { Insider } from "../endpoint/session-keys"

/** What the app knows of its own sessions comes with their key; an agent from outside has none of it. */
export interface SessionProfile extends Insider {
  client: string
  /** The agent's own name, which the versions of its work bear. */
  agent?: string
}

/** The address and the client's own name tell what to call it, and never whom it may pass for. */
export function readProfile(query: URLSearchParams, clientName: string, insider?: Insider): SessionProfile {
  if (insider) return { ...insider, client: insider.reviewPass ? "review-pass" : "chat", agent: clientName }
  const client = query.get("client")
  return { client: client || clientName || "external", agent: clientName || client || undefined }
}

export const isOutsideAgent = ({ chatId, reviewPass }: SessionProfile) => !chatId && !reviewPass
