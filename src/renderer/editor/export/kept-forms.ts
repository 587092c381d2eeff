import type { EditorProject } from "../project/editor-project"

/**
 * Keeps one form for each scene as long as the window lasts, so that a file's name stays as it was chosen. A project
 * that was renamed lies in another folder, and its forms start anew there.
 */
export function createKeptForms<Form>() {
  const forms = new Map<string, Form>()
  const formOf = ({ id, info }: EditorProject, scene: string, create: () => Form): Form => {
    const key = [id, info()?.dir, scene].join("\n")
    const form = forms.get(key) ?? create()
    forms.set(key, form)
    return form
  }
  return Object.assign(formOf, { all: () => [...forms.values()] })
}
