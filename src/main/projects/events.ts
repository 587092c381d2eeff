import type { CompileResult } from "../compiler/compile"
import type { Loss } from "./source/latest-changes"
import type { OutsideWriter } from "./source/user-edits"

/** A write from outside the app that took others' changes from a file, or ended the undo of a person's edits in it. */
export interface Overwrite {
  /** Relative to the project, with forward slashes. */
  file: string
  before: string
  /** Null for a file that is gone. */
  after: string | null
  lost?: Loss
  /** The agents of which one may have done it. */
  by: readonly OutsideWriter[]
}

/** What `Projects` tells of, whichever part of the app made it happen. */
export interface ProjectEvents {
  /** Something that a list of projects shows. */
  list: []
  removed: [id: string]
  /** Somebody opened a project, and hears of its changes from now on. */
  watched: [id: string]
  overwritten: [id: string, write: Overwrite]
  /** A project's folder has another path now. */
  moved: [from: string, to: string]
  /** The build that changes brought about; none when only the placement of clips in lanes changed. */
  compiled: [id: string, result?: CompileResult]
  /** A project's own media. */
  assets: [id: string]
  /** The files of the project folder. */
  files: [id: string]
  skills: [id: string]
  script: [id: string]
  /** A workspace's media, or those that all workspaces share. */
  library: [scope: "workspace" | "shared", workspace?: string]
}

export type Emit = <E extends keyof ProjectEvents>(event: E, ...detail: ProjectEvents[E]) => void

/** What watching and history ask of a project's asset library. */
export interface ProjectLibrary {
  /** Reads the library once and tells when media that is linked from elsewhere changes. */
  watch(project: string, changed: () => void): { close(): void }
  /** Puts what these steps changed in the library back to one side, in this order, all or nothing. */
  restore(project: string, steps: readonly unknown[], side: "before" | "after"): Promise<void>
}
