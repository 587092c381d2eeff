import { createSignal } from "solid-js"
import { perProject } from "./per-project"

/** The address of a skill's file, which may lie outside of the project. */
export const skillFile = (skill: string, file = "SKILL.md") => `skill:${skill}/${file}`

/** The project's file that a panel wants to see as code, by its path, or a skill's by its address. It is opened each time that it is set. */
export const askedFileOf = perProject(() => createSignal<string | undefined>(undefined, { equals: false }))
