import type { EditorProject } from "../project/editor-project"

/** Has the system's file manager show a file. What the app may not open stays where it is, without a word. */
export const showInFolder = ({ main }: Pick<EditorProject, "main">, path: string): void =>
  void main.invoke("app:show-item", path).catch(() => {})
