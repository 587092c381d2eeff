// Grades the frames of one film while the thread that decodes it goes on to the next one.

import { gradePixels } from "../../../../../runtime/grade/colour-table"
import { bytesOf, type Pixels } from "./pixels"

export interface GradeOrder {
  plain: Pixels["data"]
  /** The values of a `<colorGrade>`, as JSON. */
  grade: string
  /** Memory for the result. */
  graded: Pixels["data"]
}

export type GradeAnswer = Pick<GradeOrder, "plain" | "graded">

self.onmessage = ({ data: { plain, grade, graded } }: MessageEvent<GradeOrder>) => {
  gradePixels(bytesOf(plain), JSON.parse(grade), bytesOf(graded))
  postMessage({ plain, graded } satisfies GradeAnswer, { transfer: [plain.buffer, graded.buffer] })
}
