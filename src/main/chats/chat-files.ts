import { appendFile, open, readdir, readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import type { ChatMeta } from "../../shared/chat/chat"
import type { ChatEvent } from "../../shared/chat/transcript"
import { Failure } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { makeFolder } from "../files/paths"
import { serial } from "../files/serial"
import { writeFileAtomic } from "../files/write-file"
import { log } from "../log/log"

const ID = /^[\w-]+$/

export const unknownChat = (id: unknown) =>
  new Failure("not-found", "This chat is not there any more.", { advice: `No chat ${id}` })

/** The folders of chats: each holds a record, the events of its transcript, and the texts that its turns changed. */
export class ChatFiles {
  /** The chats whose events end with a whole line. */
  readonly #whole = new Set<string>()

  constructor(private readonly dir: string) {}

  /** Ids come from windows and agents, and name folders. */
  folder(id: string): string {
    if (typeof id !== "string" || !ID.test(id)) throw unknownChat(id)
    return join(this.dir, id)
  }

  async ids(): Promise<string[]> {
    const entries = await readdir(this.dir, { withFileTypes: true }).catch(() => [])
    return entries.filter((entry) => entry.isDirectory() && ID.test(entry.name)).map(({ name }) => name)
  }

  async readMeta(id: string): Promise<ChatMeta> {
    const meta: unknown = JSON.parse(await readFile(join(this.folder(id), "meta.json"), "utf8"))
    if (!isRecord(meta)) throw new Error("its record holds something else")
    const { running: _, ...known } = meta as unknown as ChatMeta & { running?: boolean }
    return { ...known, id }
  }

  readEvents(id: string): Promise<string> {
    return readFile(this.#events(id), "utf8").catch(() => "")
  }

  async create(id: string): Promise<void> {
    await makeFolder(this.folder(id))
    await appendFile(this.#events(id), "")
    this.#whole.add(id)
  }

  saveMeta(meta: ChatMeta): Promise<void> {
    return this.write(meta.id, () =>
      writeFileAtomic(join(this.folder(meta.id), "meta.json"), JSON.stringify(meta, null, 1)),
    )
  }

  append(id: string, ...events: ChatEvent[]): Promise<void> {
    const lines = events.map((event) => `${JSON.stringify(event)}\n`).join("")
    return this.write(id, async () => {
      // Until the line has landed: a full disk may take half of it.
      const isWhole = this.#whole.delete(id) || (await endsWithLine(this.#events(id)))
      await appendFile(this.#events(id), isWhole ? lines : `\n${lines}`)
      this.#whole.add(id)
    })
  }

  /** One after another for each chat. Nobody waits for a write, so its failure is only logged. */
  write(id: string, task: () => Promise<void>): Promise<void> {
    return this.inTurn(id, task).catch((error) => log("warn", `[agent] write ${id}: ${error.message}`, "agent"))
  }

  /** After all writes of the chat that were asked for until now. */
  inTurn<T>(id: string, task: () => Promise<T>): Promise<T> {
    return serial(this.folder(id), task)
  }

  remove(id: string): Promise<void> {
    return this.inTurn(id, () => rm(this.folder(id), { recursive: true, force: true }))
  }

  #events(id: string): string {
    return join(this.folder(id), "events.jsonl")
  }
}

/** A line that a crash or a full disk has torn would take the next one with it. */
async function endsWithLine(path: string): Promise<boolean> {
  const file = await open(path, "r").catch(() => undefined)
  if (!file) return true
  try {
    const { size } = await file.stat()
    const { buffer } = await file.read(Buffer.alloc(1), 0, 1, Math.max(0, size - 1))
    return size === 0 || buffer.toString() === "\n"
  } finally {
    await file.close()
  }
}
