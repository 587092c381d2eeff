import { Failure } from "../../../shared/failure"
import { exists } from "../paths"

// A project's folder may be on a drive that is unplugged. Nothing makes it anew there: what comes back would clash.

/** `left` says what was not done, as in "its plan was not changed". */
export function missingFolder(name: string, left: string): string {
  return `The folder of ${name} is missing (moved or deleted), so ${left}; open the project again from where it is now.`
}

export async function requireFolder({ name, dir }: { name: string; dir: string }, left: string): Promise<void> {
  if (!(await exists(dir))) throw new Failure("not-found", missingFolder(name, left))
}
