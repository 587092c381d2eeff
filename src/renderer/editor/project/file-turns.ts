/**
 * The order in which a text that is open here is read from its file and written there. Somebody else may change the file
 * at any time, also during a save.
 */
export interface FileTurns {
  /** Gives nothing when a newer read or a save has overtaken it. */
  read<Answer>(ask: () => Promise<Answer>): Promise<Answer | undefined>
  /** Reads that are under way count no more. */
  dropReads(): void
  /** Each save waits for the one before: it would meet that as somebody else's. */
  save<Answer>(write: () => Promise<Answer>): Promise<Answer>
  isSaving(): boolean
  /** True while the file is being saved; what has changed in it is then followed once that is over. */
  followsLater(): boolean
}

/** `follow` takes up what has changed in the file. */
export function createFileTurns(follow: () => unknown): FileTurns {
  let reads = 0
  let saving = 0
  let saves: Promise<unknown> = Promise.resolve()
  let isBehind = false

  return {
    async read(ask) {
      const read = ++reads
      const answer = await ask()
      return read === reads ? answer : undefined
    },
    dropReads: () => void reads++,
    async save(write) {
      saving++
      reads++
      const writing = saves.then(write, write)
      saves = writing
      try {
        return await writing
      } finally {
        saving--
        if (saving === 0 && isBehind) follow()
      }
    },
    isSaving: () => saving > 0,
    followsLater() {
      isBehind = saving > 0
      return isBehind
    },
  }
}
