const tails = new Map<string, Promise<void>>()

/**
 * Runs the tasks of one key strictly one after another, in the order of the calls; a failing task fails its own
 * caller only. A task must not wait for another one of its own key.
 */
export function serial<T>(key: string, task: () => Promise<T> | T): Promise<T> {
  const result = (tails.get(key) ?? Promise.resolve()).then(task)
  const settled = () => {}
  tails.set(key, result.then(settled, settled))
  return result
}
