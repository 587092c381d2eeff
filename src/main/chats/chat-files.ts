import { appendFile, open, readdir, readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import type { ChatMeta } from "../../shared/chat/chat"
import type { ChatEvent } from "../../shared/chat/event"
import { Failure } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { cannotBe, noteTrouble, settleTrouble } from "../files/app-state/trouble"
import { ifMissing, ifUnreadable } from "../files/if-missing"
import { makeFolder } from "../files/paths"
import { serial } from "../files/serial"
import { writeFileAtomic } from "../files/writing/write-file"
import { log } from "../log/log"

const ID = /^[\w-]+$/

/** How long a full disk is left alone. */
const TRY_AGAIN_MS = 5000

export const unknownChat = (id: unknown) =>
  new Failure("not-found", "This chat is not there any more.", {
    forAgents: `There is no chat "${id}". Call chat_search without chatId to list them.`,
  })

/** The folders of chats: each holds a record, the events of its transcript, and the texts that its turns changed. */
export class ChatFiles {
  /** The lines of each chat that aren't on disk yet. */
  readonly #unsaved = new Map<string, string>()
  /** The chats whose lines are tried again in a moment. */
  readonly #late = new Set<string>()

  constructor(private readonly dir: string) {}

  /** Ids come from windows and agents, and name folders. */
  folder(id: string): string {
    if (typeof id !== "string" || !ID.test(id)) throw unknownChat(id)
    return join(this.dir, id)
  }

  async ids(): Promise<string[]> {
    const entries = await readdir(this.dir, { withFileTypes: true }).catch(ifUnreadable([]))
    return entries.filter((entry) => entry.isDirectory() && ID.test(entry.name)).map(({ name }) => name)
  }

  async readMeta(id: string): Promise<ChatMeta> {
    const meta: unknown = JSON.parse(await readFile(join(this.folder(id), "meta.json"), "utf8"))
    if (!isRecord(meta)) throw new Error("its record holds something else")
    const { running: _, ...known } = meta as unknown as ChatMeta & { running?: boolean }
    return { ...known, id }
  }

  /** People hear of a chat that is on the disk and can't be shown. Without a record, it never began. */
  noteUnread(id: string, error: NodeJS.ErrnoException): undefined {
    const path = join(this.folder(id), "meta.json")
    if (error.code !== "ENOENT") noteTrouble({ path, why: cannotBe("read", error) })
  }

  /** With what the disk has not taken yet. */
  async readEvents(id: string): Promise<string> {
    const text = await readFile(this.#events(id), "utf8").catch(ifMissing(""))
    const unsaved = this.#unsaved.get(id) ?? ""
    return text && unsaved && !text.endsWith("\n") ? `${text}\n${unsaved}` : text + unsaved
  }

  async create(id: string): Promise<void> {
    await makeFolder(this.folder(id))
    await appendFile(this.#events(id), "")
  }

  saveMeta(meta: ChatMeta): Promise<void> {
    return this.write(meta.id, () =>
      writeFileAtomic(join(this.folder(meta.id), "meta.json"), JSON.stringify(meta, null, 1)),
    )
  }

  /** What a disk doesn't take is kept, and written with what comes next, or as soon as there is room. */
  append(id: string, ...events: ChatEvent[]): Promise<void> {
    const lines = events.map((event) => `${JSON.stringify(event)}\n`).join("")
    this.#unsaved.set(id, (this.#unsaved.get(id) ?? "") + lines)
    return this.landed(id)
  }

  /** Ends when all that was told until now is on disk, or can't be. */
  landed(id: string): Promise<void> {
    return this.write(id, async () => {
      const lines = this.#unsaved.get(id)
      if (!lines) return
      const path = this.#events(id)
      try {
        await appendWhole(path, lines)
        const later = this.#unsaved.get(id)!.slice(lines.length)
        if (later) this.#unsaved.set(id, later)
        else this.#unsaved.delete(id)
        settleTrouble(path)
      } catch (error) {
        noteTrouble({ path, why: cannotBe("saved", error) })
        this.#tryAgain(id)
      }
    })
  }

  #tryAgain(id: string): void {
    if (this.#late.has(id)) return
    this.#late.add(id)
    const next = () => {
      this.#late.delete(id)
      void this.landed(id)
    }
    setTimeout(next, TRY_AGAIN_MS).unref()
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
    return this.inTurn(id, async () => {
      this.#unsaved.delete(id)
      settleTrouble(this.#events(id))
      await rm(this.folder(id), { recursive: true, force: true })
    })
  }

  #events(id: string): string {
    return join(this.folder(id), "events.jsonl")
  }
}

/** All of it or nothing. A line that a crash has torn would take the next one with it. */
async function appendWhole(path: string, lines: string): Promise<void> {
  const file = await open(path, "a+")
  try {
    const { size } = await file.stat()
    const { buffer } = await file.read(Buffer.alloc(1), 0, 1, Math.max(0, size - 1))
    const isTorn = size > 0 && buffer.toString() !== "\n"
    await file.appendFile(isTorn ? `\n${lines}` : lines).catch(async (error) => {
      await file.truncate(size).catch(() => {})
      throw error
    })
  } finally {
    await file.close()
  }
}
