import { type Accessor, createEffect, createSignal, on } from "solid-js"
import type { NewChat, ViewerContext } from "../../../../shared/chat/chat"
import type { Main } from "../../project/main"
import { errText, notify } from "../../ui/toast"
import type { AgentChoice } from "./agent-choice"
import type { ChatList } from "./chat-list"
import type { Outgoing } from "./draft"
import type { OpenChat } from "./open-chat"
import { changeQueue, enqueue, type Queued, queueOf } from "./queues"

/** Messages on their way to the chat on show. What can't go now waits in the chat's queue. */
export interface Sending {
  queue: Accessor<readonly Queued[]>
  /** Queued messages wait for the person. */
  paused: Accessor<boolean>
  hold(): void
  /** True once the message went out or is queued. With `steer` it goes into the running turn where the agent can take it. */
  send(message: Outgoing, steer?: boolean): Promise<boolean>
  sendQueued(message: Queued): Promise<void>
  /** Whether a message can go into the running turn. */
  canSteer(): boolean
}

interface SendingParts {
  main: Main
  list: ChatList
  open: OpenChat
  agent: AgentChoice
  /** What the editor shows, asked for as each message goes. */
  viewer(): ViewerContext | null
  /** What a new chat belongs to. */
  place(): Pick<NewChat, "projectId" | "purpose" | "workspace">
  /** Hears of the chat that a first message has made. */
  made(id: string): void
}

const REFUSED_STEER = "Queued instead of steering: "

/** Another turn or a review holds the chat. */
const isBusy = (error: unknown) => (error as { code?: string }).code === "busy"

export function createSending({ main, list, open, agent, viewer, place, made }: SendingParts): Sending {
  const { chatId, transcript } = open
  const queue = () => queueOf(chatId())
  const [paused, setPaused] = createSignal(false)
  /** The chat that is being made for a first message. */
  let making: Promise<string> | undefined
  let isDraining = false

  const chat = () => list.find(chatId())
  const isHeld = (id: string) => {
    const { running = false, pending = null } = list.find(id) ?? {}
    return running || pending !== null || (id === chatId() && transcript().pending !== null)
  }
  const canSteer = () =>
    transcript().pending === null && chat()?.reviewing !== true && agent.current()?.mode === "two-way"

  async function deliver(id: string, { text, attachments }: Outgoing, steer = false): Promise<void> {
    const shown = viewer()
    const own = list.find(id)?.projectId
    // What is open beside a chat of another project is not what that chat is about.
    const isOurs = !own || own === shown?.projectId
    await main.invoke("chat:send", id, { text, attachments, viewer: isOurs ? shown : null, steer })
  }

  async function make(): Promise<string> {
    const chat = await main.invoke("chat:create", {
      ...place(),
      harness: agent.harness(),
      autoApprove: agent.autoApprove(),
      ...(agent.model() && { model: agent.model() }),
    })
    list.put(chat)
    made(chat.id)
    return chat.id
  }

  async function send(message: Outgoing, steer = false): Promise<boolean> {
    if (!message.text.trim() && message.attachments.length === 0) return false
    const blocker = agent.blocker()
    if (blocker) {
      notify(blocker, "error")
      return false
    }
    let id = chatId()
    const goesIn = steer && canSteer()
    try {
      if (!id) {
        making ??= make().finally(() => {
          making = undefined
        })
        id = await making
      }
      if (!isHeld(id)) await deliver(id, message)
      else if (goesIn) await steerIn(id, message)
      else enqueue(id, message)
      return true
    } catch (error) {
      if (id && isBusy(error)) {
        enqueue(id, message)
        // It may have become free meanwhile.
        void drain()
        return true
      }
      notify(errText(error), "error")
      return false
    }
  }

  async function steerIn(id: string, message: Outgoing): Promise<void> {
    try {
      await deliver(id, message, true)
    } catch (error) {
      enqueue(id, message)
      notify(REFUSED_STEER + errText(error))
    }
  }

  /** Takes a message off its chat's queue; one that doesn't get through is the first there again. */
  async function deliverQueued(id: string, message: Queued, steer: boolean): Promise<void> {
    changeQueue(id, (queue) => queue.filter((other) => other.id !== message.id))
    try {
      await deliver(id, message, steer)
    } catch (error) {
      changeQueue(id, (queue) => [message, ...queue])
      notify(steer ? REFUSED_STEER + errText(error) : errText(error), steer ? "info" : "error")
    }
  }

  /** Sends the next message once the chat on show is free. */
  async function drain(): Promise<void> {
    const id = chatId()
    const [next] = queue()
    if (!id || !next || isDraining || paused() || isHeld(id)) return
    isDraining = true
    await deliverQueued(id, next, false)
    isDraining = false
  }

  createEffect(
    on(chatId, (id) => {
      setPaused(queueOf(id).length > 0)
    }),
  )
  createEffect(() => queue().length === 0 && setPaused(false))
  createEffect(
    on(
      () => chat()?.running,
      (isRunning, wasRunning) => wasRunning && !isRunning && void drain(),
    ),
  )

  return {
    queue,
    paused,
    hold: () => void setPaused(queue().length > 0),
    send,
    async sendQueued(message) {
      const id = chatId()
      if (id) await deliverQueued(id, message, chat()?.running === true && chat()?.reviewing !== true)
    },
    canSteer,
  }
}
