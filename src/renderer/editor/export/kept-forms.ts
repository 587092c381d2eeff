import { createSignal, untrack } from "solid-js"
import type { EditorProject } from "../project/editor-project"

type Place = Pick<EditorProject, "id" | "info">

/**
 * Keeps one form for each scene as long as the window lasts, so that a file's name stays as it was chosen. A project
 * that was renamed lies in another folder, and its forms start anew there.
 */
export function createKeptForms<Form>() {
  const [forms, setForms] = createSignal<ReadonlyMap<string, Form>>(new Map())
  const keyOf = ({ id, info }: Place, scene: string) => [id, info()?.dir, scene].join("\n")
  const formOf = (project: Place, scene: string, create: () => Form): Form => {
    const key = keyOf(project, scene)
    const known = untrack(forms).get(key)
    if (known) return known
    const form = create()
    setForms((forms) => new Map([...forms, [key, form]]))
    return form
  }
  return Object.assign(formOf, {
    all: () => [...forms().values()],
    /** The form, where somebody has opened it: each holds on to its project. */
    opened: (project: Place, scene: string) => forms().get(keyOf(project, scene)),
  })
}
