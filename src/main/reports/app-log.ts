import { readLogTail } from "../log/log"

const ENTRY = /^\S+ +(?:debug|info|warn|error) /
const OF_PROJECTS = /^\S+ +\w+ +\w+ +\[(?:project|composition)\]/
const STACK_FRAME = /^\s+at /

/**
 * What the app said last, as it may go into a report: without what a project's code prints, and without what follows a
 * message, where a build quotes its source. Both hold the words of somebody's film.
 */
export function appLogTail(lines: number): string {
  const tail = readLogTail(lines).split("\n")
  return tail.filter((line) => (ENTRY.test(line) ? !OF_PROJECTS.test(line) : STACK_FRAME.test(line))).join("\n")
}
