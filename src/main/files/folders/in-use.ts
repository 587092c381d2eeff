// Long work reads and writes in a folder by the paths that it began with: the folder keeps its name until that has ended.

const used = new Map<string, number>()

export async function useFolder<T>(dir: string, work: () => Promise<T>): Promise<T> {
  used.set(dir, (used.get(dir) ?? 0) + 1)
  try {
    return await work()
  } finally {
    const left = used.get(dir)! - 1
    if (left > 0) used.set(dir, left)
    else used.delete(dir)
  }
}

export const isInUse = (dir: string): boolean => used.has(dir)
