import { beginningOf } from "../../../../shared/text/beginning"

const LONGEST = 80
const CHANNEL_ID = /^UC[\w-]{22}$/

/** A video channel as people say it, from its link, its handle or its id. */
export function channelName(channel: string): string {
  const text = channel.trim()
  const [, linked] = /youtube\.com\/@([\w.-]+)/i.exec(text) ?? []
  const [, typed] = CHANNEL_ID.test(text) ? [] : (/^@?([\w.-]{3,30})$/.exec(text) ?? [])
  const handle = linked ?? typed
  if (handle) return `@${handle}`.slice(0, LONGEST)
  if (!text || CHANNEL_ID.test(text) || /youtube\.com\/channel\//i.test(text)) return "a channel"
  return beginningOf(text, LONGEST)
}
