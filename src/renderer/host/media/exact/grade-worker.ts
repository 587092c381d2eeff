// Grades the frames of one film while the thread that decodes it goes on to the next one.

import { gradePixels } from "../../../../runtime/grade/colour-table"
import { bytesOf, type Pixels } from "./pixels"

export interface GradeOrder {
  plain: Pixels["data"]
  /** The values of a `<colorGrade>`, as JSON. */
  grade: string
  /** Memory of an earlier frame. */
  spare?: Pixels["data"]
}

export interface GradeAnswer {
  plain: Pixels["data"]
  graded: Pixels["data"]
}

self.onmessage = ({ data: { plain, grade, spare } }: MessageEvent<GradeOrder>) => {
  const graded = spare?.length === plain.length ? spare : new Int32Array(plain.length)
  gradePixels(bytesOf(plain), JSON.parse(grade), bytesOf(graded))
  postMessage({ plain, graded } satisfies GradeAnswer, { transfer: [plain.buffer, graded.buffer] })
}
