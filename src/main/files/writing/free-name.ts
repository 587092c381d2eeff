import { randomUUID } from "node:crypto"
import { basename, dirname, extname, join, parse } from "node:path"

/** The path itself or, while that is taken, the next one that counts on from it: "take 7.mov" gives "take 8.mov". */
export function freePath(path: string, taken: (path: string) => boolean): string {
  for (let place = 0; ; place++) {
    const name = pathBeside(path, place)
    if (!taken(name)) return name
  }
}

/** The path itself for 0, and the ones that count on from it for 1, 2, 3 and so on. */
export function pathBeside(path: string, place: number): string {
  if (place === 0) return path
  const extension = extname(path)
  const stem = basename(path, extension)
  const [, name = stem, first = "1"] = /^(.*) (\d+)$/.exec(stem) ?? []
  const number = Number(first) + place
  return join(dirname(path), `${name} ${number < 10_000 ? number : randomUUID().slice(0, 8)}${extension}`)
}

/** The same for the name of footage. Its own numbers tell takes apart, so "take 7.mov" gives "take 7 2.mov". */
export function freeTake(name: string, taken: (name: string) => boolean): string {
  const { name: stem, ext } = parse(name)
  let free = name
  for (let number = 2; taken(free); number++) free = `${stem} ${number}${ext}`
  return free
}
