/*
 * Handles picking media in a dialog, renaming a file of a project's library, and reading text from
 * a file or a web address.
 */
import { readFile } from "node:fs/promises"
import { basename } from "node:path"
import { Failure } from "../../../shared/failure"
import { isWebAddress } from "../../../shared/media/src-name"
import type { App } from "../../app"
import { renameAsset } from "./rename-asset"

const MEDIA = "mp4 mov m4v webm mkv mp3 m4a wav aac ogg flac png jpg jpeg webp gif svg srt vtt json".split(" ")

/** The files that a project is made with. */
export function assetHandlers({ projects, sources, shell }: App) {
  return {
    "project:pick-files": () => shell.dialogs.open({ pick: "files", filters: [{ name: "Media", extensions: MEDIA }] }),
    "project:rename-asset": (project: string, from: string, to: string) => renameAsset(projects, project, from, to),
    "media:read-text": async (project: string | undefined, src: string) => {
      // The source may resolve to a file or to a web address. A file is named by its last part, a
      // web text by its full address, and an answer such as 404 is thrown as a network failure.
      const path = await sources.resolveSrc(project, src)
      if (!isWebAddress(path)) return { text: await readFile(path, "utf8"), name: basename(path) }
      const answer = await fetch(path)
      if (!answer.ok) throw new Failure("network", `${path} answered ${answer.status}`)
      return { text: await answer.text(), name: path }
    },
  }
}
