/*
 * Keeps whether the frame size dialog is asked for in one signal for the whole module: the command
 * sets it, and the dialog's host reads and clears it.
 */
import { createSignal } from "solid-js"
import { projectCommands } from "../../commands/command"

const [frameSizeOpen, setFrameSizeOpen] = createSignal(false)

export { frameSizeOpen }

const openFrameSize = () => setFrameSizeOpen(true)
export const closeFrameSize = () => setFrameSizeOpen(false)

export const FRAME_COMMANDS = projectCommands([
  {
    id: "scene.frameSize",
    title: "Change Frame Size...",
    words: "resolution aspect ratio vertical portrait",
    icon: "frame",
    menu: "File",
    group: 1,
    // Without a scene there is no frame to change.
    isEnabled: ({ picture }) => Boolean(picture.scene()),
    run: openFrameSize,
  },
])
