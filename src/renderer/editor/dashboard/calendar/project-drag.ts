// A project on its way to another day.

const TYPE = "application/x-pelmor-project"
/** Beside it, for one of the project's videos: its scene. */
const SCENE_TYPE = "application/x-pelmor-scene"

export function dragProject({ dataTransfer }: DragEvent, id: string, scene?: string): void {
  dataTransfer!.setData(TYPE, id)
  if (scene !== undefined) dataTransfer!.setData(SCENE_TYPE, scene)
  dataTransfer!.effectAllowed = "move"
}

type Target = DragEvent & { currentTarget: HTMLElement }

/** What an element needs to take projects that are dropped on it. While one is over it, it has `data-over`. */
export function takesProjects(drop: (id: string, scene?: string) => void) {
  return {
    onDragOver(event: Target) {
      if (!event.dataTransfer?.types.includes(TYPE)) return
      event.preventDefault()
      event.dataTransfer.dropEffect = "move"
      event.currentTarget.dataset.over = ""
    },
    onDragLeave({ currentTarget, relatedTarget }: Target) {
      if (!currentTarget.contains(relatedTarget as Node | null)) delete currentTarget.dataset.over
    },
    onDrop(event: Target) {
      delete event.currentTarget.dataset.over
      const id = event.dataTransfer?.getData(TYPE)
      if (!id) return
      event.preventDefault()
      drop(id, event.dataTransfer?.getData(SCENE_TYPE) || undefined)
    },
  }
}
