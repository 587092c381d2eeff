// What the timeline shows and how its gestures act. It belongs to this machine, never to a project.

import { isRecord } from "../../../../shared/is-record"
import { createStored } from "../../ui/stored"

/** `nest` keeps a scene that is put into another one whole; `linked` takes along what a clip is linked with. */
export type DisplaySwitch =
  "snap" | "nest" | "linked" | "captions" | "thumbnails" | "waveforms" | "videoNames" | "audioNames"

type Switches = Partial<Record<DisplaySwitch, boolean>>

const [switches, setSwitches] = createStored<Switches>("pelmor:timeline-display", {}, isRecord)

/** All are on until somebody turns them off. */
export const display = (name: DisplaySwitch): boolean => switches()[name] !== false

export const toggleDisplay = (name: DisplaySwitch): void => setSwitches({ ...switches(), [name]: !display(name) })
