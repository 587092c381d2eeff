import type { SystemProxy } from "../shell"
import type { Command } from "./programs"

/** What each operating system does in a way of its own. A failure is an error whose message is for the user. */
export interface Desktop {
  /** Asks for files in the system's own dialog; gives none when cancelled. */
  pick(question: FileQuestion): Promise<string[]>
  /** The programs that can show a person a sentence by themselves, the best one first. */
  telling(text: string): Command[]
  /** Opens an address or a folder with the program that the user has for it. */
  open(target: string): Promise<void>
  reveal(path: string): Promise<void>
  /** Moves to the trash, and never deletes instead. */
  trash(path: string): Promise<void>
  proxy(): Promise<SystemProxy | undefined>
}

export interface FileQuestion {
  pick: "file" | "files" | "folder" | "save"
  title?: string
  message?: string
  /** A folder that exists. */
  folder?: string
  /** The proposed file name, when saving. */
  name?: string
  filters: { name: string; extensions: string[] }[]
}
