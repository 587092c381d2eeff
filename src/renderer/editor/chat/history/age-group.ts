const DAY_MS = 86_400_000

export type AgeGroup = "Today" | "Yesterday" | "This week" | "Older"

/** When something was used last, as people say it. */
export function ageGroup(time: number, now = Date.now()): AgeGroup {
  const today = new Date(now).setHours(0, 0, 0, 0)
  if (time >= today) return "Today"
  if (time >= today - DAY_MS) return "Yesterday"
  return time >= today - 6 * DAY_MS ? "This week" : "Older"
}

export function timeLabel(time: number, group: AgeGroup): string {
  const isNear = group === "Today" || group === "Yesterday"
  const parts = isNear
    ? ({ hour: "numeric", minute: "2-digit" } as const)
    : ({ month: "short", day: "numeric" } as const)
  return new Intl.DateTimeFormat(undefined, parts).format(time)
}

/** Whether every typed word is in the title or the agent's name; "research" finds the Research page's chats. */
export function isFound(search: string, chat: { title: string; agent: string; isResearch: boolean }): boolean {
  const [title, agent] = [chat.title.toLowerCase(), chat.agent.toLowerCase()]
  return search
    .toLowerCase()
    .split(/\s+/)
    .every((word) => title.includes(word) || agent.includes(word) || (chat.isResearch && "research".startsWith(word)))
}
