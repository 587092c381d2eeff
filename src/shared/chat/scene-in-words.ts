/** How a request to an agent names a scene: people know its name, and tools take its id. */
export const sceneInWords = (id: string, name?: unknown) => (name ? `"${name}" (id ${id})` : `"${id}"`)
