import type { Accessor } from "solid-js"
import { isRecord } from "../../../../shared/is-record"
import { createStored } from "../../ui/stored"

/** What goes to an agent. */
export interface Outgoing {
  text: string
  /** Absolute paths. */
  attachments: string[]
}

export interface Attachment {
  path: string
  name: string
  /** It shows as a small picture. */
  image: boolean
}

/** The last part of a path of any system. */
export const fileNameOf = (path: string) => path.slice(Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")) + 1)

export function attachmentOf(path: string): Attachment {
  return { path, name: fileNameOf(path), image: /\.(png|jpe?g|webp|gif|avif|bmp|svg)$/i.test(path) }
}

/** A message that is still being written. */
export interface Draft {
  text: Accessor<string>
  setText(text: string): void
  attachments: Accessor<readonly Attachment[]>
  /** Attaches files that aren't yet. */
  add(paths: readonly string[]): void
  remove(path: string): void
  clear(): void
  /** Puts a message where it can be changed. What is being typed stays behind it. */
  putBack(message: Partial<Outgoing>): void
}

const EMPTY: Outgoing = { text: "", attachments: [] }

type Drafts = Readonly<Record<string, Outgoing>>
const isOutgoing = (value: unknown) =>
  isRecord(value) && typeof value.text === "string" && Array.isArray(value.attachments)
const isDrafts = (value: unknown): value is Drafts => isRecord(value) && Object.values(value).every(isOutgoing)
const [drafts, setDrafts] = createStored<Drafts>("pelmor:chat-drafts", {}, isDrafts)

/** The draft of a place, which waits there for whoever comes back to it. */
export function createDraft(place: Accessor<string>): Draft {
  const now = () => drafts()[place()] ?? EMPTY

  function change(patch: Partial<Outgoing>): void {
    const { [place()]: before = EMPTY, ...others } = drafts()
    const next = { ...before, ...patch }
    setDrafts(next.text || next.attachments.length > 0 ? { ...others, [place()]: next } : others)
  }

  const setAttachments = (paths: readonly string[]) => change({ attachments: [...new Set(paths)].filter(Boolean) })
  return {
    text: () => now().text,
    setText: (text) => change({ text }),
    attachments: () => now().attachments.map(attachmentOf),
    add: (paths) => setAttachments([...now().attachments, ...paths]),
    remove: (path) => setAttachments(now().attachments.filter((other) => other !== path)),
    clear: () => change(EMPTY),
    putBack({ text, attachments = [] }) {
      const { text: typed, attachments: attached } = now()
      change({
        text: [text, typed].filter(Boolean).join("\n"),
        attachments: [...new Set([...attachments, ...attached])],
      })
    },
  }
}
