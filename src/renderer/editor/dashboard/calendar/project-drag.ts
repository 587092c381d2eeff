// A project on its way to another day.

const TYPE = "application/x-pelmor-project"

export function dragProject({ dataTransfer }: DragEvent, id: string): void {
  dataTransfer!.setData(TYPE, id)
  dataTransfer!.effectAllowed = "move"
}

type Target = DragEvent & { currentTarget: HTMLElement }

/** What an element needs to take projects that are dropped on it. While one is over it, it has `data-over`. */
export function takesProjects(drop: (id: string) => void) {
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
      drop(id)
    },
  }
}
