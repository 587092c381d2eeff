import type { EditorProject } from "../../project/editor-project"
import { projectFiles } from "../../project/files"
import type { ChatSession } from "../session/chat-session"
import type { ChatView } from "./chat-view"
import { nameIn, revealIn, seekIn } from "./reveal"

type FilmLinks = Pick<ChatView, "dir" | "isFile" | "nameOf" | "reveal" | "seek">

/** Where the files and elements lead that a chat names. Only a chat beside its film shows them there. */
export function filmLinks(
  editor: () => EditorProject | undefined,
  { meta }: Pick<ChatSession, "meta">,
  isBeside: boolean,
): FilmLinks {
  return {
    dir: () => editor()?.info()?.dir,
    isFile(path) {
      const open = editor()
      return open !== undefined && projectFiles(open).has(path)
    },
    // Another film may have an element with the same id.
    nameOf: (id) => nameIn(meta()?.projectId === editor()?.id ? editor()?.picture : undefined, id),
    ...(isBeside && {
      reveal: (id) => revealIn(editor(), id),
      seek: (scene, time) => seekIn(editor(), scene, time),
    }),
  }
}
