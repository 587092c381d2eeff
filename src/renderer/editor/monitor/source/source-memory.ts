// What the Source monitor had open, and what was marked on it. It lies beside the project, with how its stage is shown.

import { isRecord } from "../../../../shared/is-record"
import type { Picture } from "../../project/picture/picture"
import type { ViewState } from "../../project/view/view-state"
import type { Marks } from "../marks/marks"
import { afterMove, fileKey, type MovedFiles, type SourceItem } from "./source-item"

export interface SourceMarks extends Marks {
  /** Seconds, in order. */
  markers?: readonly number[]
}

interface Kept {
  open?: SourceItem
  /** The newest first. */
  recent?: readonly SourceItem[]
  marks?: Readonly<Record<string, SourceMarks>>
  /** Earlier versions wrote it while the panel was closed. */
  hidden?: boolean
}

const MOST_RECENT = 8

export type SourceMemory = ReturnType<typeof createSourceMemory>

export function createSourceMemory(picture: Picture, view: ViewState) {
  const stage = () => picture.mount()?.world.stage?.source

  function kept(): Kept {
    const monitor = view.elements()[stage() ?? ""]?.monitor
    return isRecord(monitor) ? monitor : {}
  }

  /** Before the first build there is nowhere to keep anything. */
  function keep(change: Kept, save = view.save): void {
    const source = stage()
    if (source === undefined) return
    const monitor = Object.entries({ ...kept(), ...change }).filter(([, value]) => value !== undefined)
    save(source, { monitor: Object.fromEntries(monitor) })
  }

  const others = (key: string) => (kept().recent ?? []).filter((item) => item.key !== key)

  return {
    hasPlace: () => stage() !== undefined,
    kept,
    recent: () => kept().recent ?? [],
    opened: (item: SourceItem) =>
      keep({ open: item, recent: [item, ...others(item.key)].slice(0, MOST_RECENT), hidden: undefined }),
    closed: (key: string) => keep({ open: undefined, recent: others(key) }),
    closedAll: () => keep({ open: undefined, recent: [] }),
    keepRecent: (recent: readonly SourceItem[]) => keep({ recent }),
    /** What was marked on files goes along with them. */
    moved(files: MovedFiles): void {
      const { open, recent = [], marks = {} } = kept()
      const keys = new Map(Array.from(files, ([from, to]) => [fileKey(from), fileKey(to)]))
      if (![...recent.map(({ key }) => key), ...Object.keys(marks)].some((key) => keys.has(key))) return
      keep({
        open: open && afterMove(open, files),
        recent: recent.map((item) => afterMove(item, files)),
        marks: Object.fromEntries(Object.entries(marks).map(([key, own]) => [keys.get(key) ?? key, own])),
      })
    },
    unhidden: () => kept().hidden && keep({ hidden: undefined }),
    marksOf: (key: string): SourceMarks => kept().marks?.[key] ?? {},
    /** Without `isDone` it shows, and is not kept. */
    setMarks(key: string, marks: SourceMarks, isDone = true): void {
      keep({ marks: { ...kept().marks, [key]: marks } }, isDone ? view.save : view.stage)
    },
  }
}
