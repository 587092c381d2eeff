import { type Accessor, batch, createSignal } from "solid-js"

/**
 * A part of the window that keys can be about. Beside them all, they are about the film as a whole; apart are lists and
 * texts of other things, and where agents are, all keys are theirs.
 */
export type Place = "picture" | "timeline" | "source" | "beside" | "apart" | "agent"

/** What people pick, each in places of its own. */
export type Subject = "clips" | "files" | "markers"

/** Where the person works: keys, Delete and focus rings go by it. */
export interface Workplace {
  /** Where the last press was. */
  place: Accessor<Place>
  /** What was picked or handled last, which Delete, Info and Metadata are about. */
  subject: Accessor<Subject>
  workAt(place: Place): void
  workOn(subject: Subject): void
}

export function createWorkplace(): Workplace {
  const [place, setPlace] = createSignal<Place>("beside")
  const [subject, setSubject] = createSignal<Subject>("clips")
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
