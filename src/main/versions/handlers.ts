/*
 * Maps each channel name to one call on the single `Versions` object it is given, with the project
 * as first argument. Nothing is caught or checked here, so a rejection reaches whoever invoked the
 * channel.
 */
import type { Versions } from "./versions"

/**
 * Saving spreads this into its options; restore, branch and switch take it whole.
 */
const PERSON = { author: "You" }

/** A project's history, as people see and move through it. */
export function versionHandlers({ versions }: { versions: Versions }) {
  return {
    "project:versions": (project: string, limit?: number) => versions.view(project, limit),
    "project:version-edited": (project: string) => versions.isEdited(project),
    "project:version-changes": (project: string, version: string) => versions.changes(project, version),
    "project:version-save": (project: string, title: string) =>
      versions.save(project, { title, kind: "save", ...PERSON }),
    "project:version-restore": (project: string, version: string) => versions.restore(project, version, PERSON),
    "project:version-branch": (project: string, name: string) => versions.branch(project, name, PERSON),
    "project:version-switch": (project: string, name: string) => versions.switch(project, name, PERSON),
  }
}
