import { type Accessor, createSignal } from "solid-js"
import type { Answered } from "../../../../../main/ipc/channels"
import type { Main } from "../../../project/main"
import { errText } from "../../../ui/toast"

/** What goes out: the scene as it is exported now, or a file that is there. */
export type Source = { kind: "export" } | { kind: "file"; path: string }

type FileCheck = Answered<"publish:check-file">

export interface FilmSource {
  source: Accessor<Source>
  check: Accessor<FileCheck | null>
  setSource(source: Source): void
  /** Asks for a file that is published as it is. */
  chooseFile(): Promise<void>
}

/** `onChange` runs whenever something else goes out. */
export function createFilmSource(id: string, main: Main, scene: string, onChange: () => void) {
  const [source, setSource] = createSignal<Source>({ kind: "export" })
  const [check, setCheck] = createSignal<FileCheck | null>(null)
  let checks = 0
  /** A publish whose export is under way. */
  let exporting: string | undefined
  /** The file of such an export is what a second Publish sends, for as long as it is the film. */
  let exported: string | undefined

  async function checkFile(): Promise<void> {
    const mine = ++checks
    const chosen = source()
    setCheck(null)
    if (chosen.kind === "export") return
    const found = await main.invoke("publish:check-file", id, chosen.path).catch((failure): FileCheck => {
      return { facts: null, problems: [{ field: "file", level: "error", message: errText(failure) }], published: [] }
    })
    if (mine === checks) setCheck(found)
  }

  function change(next: Source): void {
    setSource(next)
    onChange()
    void checkFile()
  }

  function choose(next: Source): void {
    exported = undefined
    change(next)
  }

  async function take(file: string): Promise<void> {
    exporting = undefined
    if (source().kind === "file") return
    exported = file
    change({ kind: "file", path: file })
    await checkFilm()
  }

  /** Whoever went on editing publishes the new cut, also where only a file of it is another one. */
  async function checkFilm(): Promise<void> {
    const isChosen = () => {
      const chosen = source()
      return chosen.kind === "file" && chosen.path === exported
    }
    if (!isChosen()) return
    const film = await main.invoke("publish:current-film", id, scene).catch(() => null)
    if (film !== exported && isChosen()) change({ kind: "export" })
  }

  const checkOurs = (project: string) => project === id && checkFilm()
  main.on("project:changed", checkOurs)
  main.on("project:assets-changed", checkOurs)
  main.on("project:asset-library-changed", checkFilm)
  main.on("publish:update", (job) => {
    if (job.projectId === id && job.state === "done") void checkFile()
    if (job.id === exporting && !job.exportJobId) void take(job.file)
  })

  return {
    source,
    check,
    checkFilm,
    setSource: choose,
    async chooseFile(): Promise<void> {
      const path = await main.invoke("publish:pick-video", id).catch(() => null)
      if (path) choose({ kind: "file", path })
    },
    /** The file that somebody chose; nothing where the film itself goes out. */
    chosenFile(): string | undefined {
      const chosen = source()
      return chosen.kind === "file" && chosen.path !== exported ? chosen.path : undefined
    },
    /** The film is on its way out with this publish. */
    async noteSent({ id, exportJobId, file }: { id: string; exportJobId?: string; file: string }): Promise<void> {
      if (exportJobId) exporting = id
      else await take(file)
    },
  }
}
