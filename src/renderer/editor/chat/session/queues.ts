import { isRecord } from "../../../../shared/is-record"
import { createStored } from "../../ui/stored"
import type { Outgoing } from "./draft"

/** A message that waits until its chat is free. */
export interface Queued extends Outgoing {
  id: number
}

type Queues = Readonly<Record<string, readonly Queued[]>>

const isQueues = (value: unknown): value is Queues => isRecord(value) && Object.values(value).every(Array.isArray)

/** By chat. What somebody typed outlives the panel that it was typed in, and the app. */
const [queues, setQueues] = createStored<Queues>("pelmor:chat-queues", {}, isQueues)

const NONE: readonly Queued[] = []
let last = Math.max(
  0,
  ...Object.values(queues())
    .flat()
    .map(({ id }) => id),
)

export const queueOf = (chat: string | null): readonly Queued[] => (chat && queues()[chat]) || NONE

export function changeQueue(chat: string, change: (queue: readonly Queued[]) => readonly Queued[]): void {
  const { [chat]: queue = NONE, ...others } = queues()
  const changed = change(queue)
  setQueues(changed.length > 0 ? { ...others, [chat]: changed } : others)
}

export function enqueue(chat: string, { text, attachments }: Outgoing): void {
  changeQueue(chat, (queue) => [...queue, { id: ++last, text, attachments }])
}

/** Changes places with the message before (-1) or after (1). */
export function moveInQueue(chat: string, id: number, by: 1 | -1): void {
  changeQueue(chat, (queue) => {
    const at = queue.findIndex((message) => message.id === id)
    const other = queue[at + by]
    return at < 0 || !other ? queue : queue.with(at, other).with(at + by, queue[at]!)
  })
}
