// Who is at the other end of a session: an agent from outside, an in-app chat, or a reviewer that the app started.

export interface SessionProfile {
  client: string
  /** The agent's own name, which the versions of its work bear. */
  agent?: string
  /** The in-app chat that the session belongs to. */
  chatId?: string
  /** A chat's background review of memory and skills. */
  review: boolean
  /** The reviewer of somebody's work, who only looks at it. */
  reviewPass: boolean
  /** The name that whoever waits for that review gave it. */
  run?: string
}

/** Read from the query of the address that the client called, and from the name it gave itself. */
export function readProfile(query: URLSearchParams, clientName: string): SessionProfile {
  const client = query.get("client")
  return {
    client: client || clientName || "external",
    agent: clientName || client || undefined,
    chatId: query.get("chat") || undefined,
    review: query.get("review") === "1",
    reviewPass: query.get("pass") === "1",
    run: query.get("run") || undefined,
  }
}

export function isOutsideAgent({ client, chatId, review, reviewPass }: SessionProfile): boolean {
  return !chatId && !review && !reviewPass && client !== "chat"
}
