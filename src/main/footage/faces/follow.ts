import type { Face } from "../../model-process/frames/yunet"

/** How far the followed face may have come since it was last seen, in its own sizes. */
const REACH = 2.5

/** What one frame shows. */
export interface Sample {
  /** Seconds of the file. */
  time: number
  faces: readonly Face[]
}

/** One face through all frames: whoever passes by is left alone, and one that was away is looked for where it was. */
export function follow(samples: readonly Sample[]): (Face | undefined)[] {
  let last: Face | undefined
  return samples.map(({ faces }) => {
    if (faces.length === 0) return undefined
    last = (last && nearest(faces, last)) ?? largest(faces)
    return last
  })
}

function nearest(faces: readonly Face[], to: Face): Face | undefined {
  const [x, y] = centre(to)
  const away = (face: Face) => Math.hypot(centre(face)[0] - x, centre(face)[1] - y)
  const near = faces.filter((face) => away(face) < REACH * Math.sqrt(area(to)))
  return near.sort((a, b) => away(a) - away(b))[0]
}

const largest = (faces: readonly Face[]) => faces.toSorted((a, b) => area(b) - area(a))[0]

const area = ({ width, height }: Face) => width * height

export const centre = ({ x, y, width, height }: Face): [x: number, y: number] => [x + width / 2, y + height / 2]
