import { isRecord } from "../../shared/is-record"
import { type RedactContext, redactor } from "./redact"

/** An event for the crash-report service, as far as it may name somebody. */
export interface CrashEvent {
  user?: unknown
  server_name?: string
  request?: { env?: unknown }
  contexts?: { device?: { name?: unknown } }
}

/** A copy that names no person and no machine. Keys, numbers and the shape stay. */
export function scrubEvent<Event extends CrashEvent>(event: Event, context: RedactContext): Event {
  const clean = redactor(context)
  const walk = (value: unknown): unknown => {
    if (typeof value === "string") return clean(value)
    if (Array.isArray(value)) return value.map(walk)
    if (!isRecord(value)) return value
    return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, walk(part)]))
  }
  const scrubbed = walk(event) as Event
  delete scrubbed.user
  delete scrubbed.server_name
  delete scrubbed.request?.env
  delete scrubbed.contexts?.device?.name
  return scrubbed
}
