// Agent programs tell only in words what went wrong; these are the words that ask for something else than showing them.

const AUTH = [
  /\b401\b/,
  /unauthori[sz]ed/i,
  /incorrect api key/i,
  /invalid[ _]api[ _]key/i,
  /authentication_error/i,
  /please run \/login/i,
  /not logged in/i,
  /needs you to sign in/i,
  /failed to authenticate/i,
  /(sign ?in|log ?in) again/i,
  /token could not be refreshed/i,
]

const LOST_SESSION = [
  /no conversation found/i,
  /session.*(not found|does not exist)/i,
  /(unknown|missing|no such) (session|thread)/i,
  /thread.*not found/i,
  /no rollout found for thread/i,
]

const OVERFLOW = [
  /prompt is too long/i,
  /context[ _]length[ _]exceeded/i,
  /context window (exceeded|is full)/i,
  /exceeds? (the )?(model'?s? )?(maximum )?context/i,
  /maximum context length/i,
  /too many tokens/i,
  /input is too long/i,
  /contextWindowExceeded/i,
]

/** Whether the person has to sign in to the agent program. */
export const isAuthFailure = (text: string | undefined) => matches(AUTH, text)

/** Whether the session that was to go on is gone. */
export const isResumeFailure = (text: string | undefined) => matches(LOST_SESSION, text)

/** Whether the conversation no longer fits what the agent can hold. */
export const isContextOverflow = (text: string | undefined) => matches(OVERFLOW, text)

/** What a chat says when an agent made room in what it can hold. */
export function compactedNotice(label: string, trigger?: unknown): string {
  if (trigger === "manual") return `${label} summarized the conversation so far.`
  const what = `${label} was near the limit of what it can hold, so it summarized the conversation so far and carried on.`
  return `${what} Details from early in the chat may be lost; repeat anything that matters.`
}

function matches(patterns: readonly RegExp[], text = ""): boolean {
  return patterns.some((pattern) => pattern.test(text))
}
