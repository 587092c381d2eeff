import type { Question, RequestResponse } from "../../shared/chat/transcript"

// The card that asks whether a tool may run.

const PERMISSION_OPTIONS = { once: "Allow once", always: "Always allow", deny: "Deny" } as const

/** The permission question's id, under which its answer comes back. */
export const PERMISSION_ID = "permission"

export type PermissionChoice = "once" | "always" | "deny" | "cancel"

/** `always` says what "Always allow" will do; without it that choice is not offered. */
export function permissionQuestion(
  title: string,
  detail?: string,
  always: string | undefined = "Stop asking about this tool for the rest of the session.",
): Question {
  return {
    id: PERMISSION_ID,
    header: "Permission",
    question: detail ? `${title}\n${detail}` : title,
    options: [
      { label: PERMISSION_OPTIONS.once },
      ...(always ? [{ label: PERMISSION_OPTIONS.always, description: always }] : []),
      { label: PERMISSION_OPTIONS.deny },
    ],
    allowOther: false,
  }
}

/** Anything but a clear yes is a no. */
export function permissionChoice(response: RequestResponse): PermissionChoice {
  if (response === "cancel") return "cancel"
  const answer = response === "skip" ? undefined : response.answers[PERMISSION_ID]?.[0]
  if (answer === PERMISSION_OPTIONS.once) return "once"
  return answer === PERMISSION_OPTIONS.always ? "always" : "deny"
}
