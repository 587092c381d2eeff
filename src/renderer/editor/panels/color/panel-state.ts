// How people left the Color panel. It lasts as long as the page, and is the same for all projects.

import { createSignal } from "solid-js"
import type { GradeSectionId } from "../../../../runtime/grade/sections"

const [open, setOpen] = createSignal<readonly GradeSectionId[]>(["basic"])

export const isOpen = (id: GradeSectionId) => open().includes(id)

export const toggleOpen = (id: GradeSectionId) =>
  setOpen(isOpen(id) ? open().filter((other) => other !== id) : [...open(), id])

/** Which of the tone curves shows, by its place among them. */
export const [toneChannel, setToneChannel] = createSignal(0)
