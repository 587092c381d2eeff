import { createSignal } from "solid-js"
import { perProject } from "./per-project"

/** The project's file that a panel wants to see as code, by its path. It is opened each time that it is set. */
export const askedFileOf = perProject(() => createSignal<string | undefined>(undefined, { equals: false }))
