import { type Accessor, batch, createSignal } from "solid-js"

/** A part of the window that keys can be about. Beside them all, they are about the film as a whole. */
export type Place = "picture" | "timeline" | "source" | "beside"

/** Where the person works: keys, Delete and focus rings go by it. */
export interface Workplace {
  /** Where the last press was. */
  place: Accessor<Place>
  /** What was picked or handled last, which Delete, Info and Metadata are about. */
  subject: Accessor<"clips" | "files">
  workAt(place: Place): void
  workOn(subject: "clips" | "files"): void
}

export function createWorkplace(): Workplace {
  const [place, setPlace] = createSignal<Place>("beside")
  const [subject, setSubject] = createSignal<"clips" | "files">("clips")
  return {
    place,
    subject,
    workAt: (next) =>
      batch(() => {
        setPlace(next)
        if (next === "picture" || next === "timeline") setSubject("clips")
      }),
    workOn: (next) => void setSubject(next),
  }
}
