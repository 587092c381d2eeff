// The uniforms that the grade's shader declares, filled for one frame.

import type { Props } from "../scene/node"
import { type LookupTable, LUT_SIZE } from "./tables"
import { type GradeValues, gradeValues, type Wheel } from "./values"

/** Softening and sharpening reach no less far than this on a small preview, or they would vanish. */
const LEAST_SCALE = 0.35

type Table = LookupTable | undefined

/**
 * `props` are those of a `<colorGrade>` with its keyframe tracks applied, `pxScale` the device pixels for one pixel of
 * the box that it grades.
 */
export function gradeUniforms(props: Readonly<Props>, pxScale = 1): Record<string, readonly number[]> {
  const values = gradeValues(props)
  const { wheel, tone, side, hslKey, hslMask, hsl } = values
  const [hue, range, satMin, lumaMin, lumaMax, soft] = hslKey
  const [hueVsSat, hueVsHue, hueVsLuma, lumaVsSat, satVsSat] = side
  return {
    ...scalars(values, pxScale),
    wheelShadows: lanesOf(wheel[0]),
    wheelMidtones: lanesOf(wheel[1]),
    wheelHighlights: lanesOf(wheel[2]),
    hslKey: [hue, range, satMin, lumaMin],
    hslLimits: [lumaMax, soft, hslMask, flag(hsl)],
    hslFix: values.hslFix,
    vignette: values.vignette,
    switches: [flag(values.wheels), flag(tone.some(Boolean)), flag(side.some(Boolean)), 0],
    toneOn: tone.map(flag),
    sideOn: [hueVsSat, hueVsHue, hueVsLuma, lumaVsSat].map(flag),
    sideMore: [flag(satVsSat), 0, 0, 0],
    toneLut: sideBySide(tone, (x) => x),
    sideLut: sideBySide([hueVsSat, hueVsHue, hueVsLuma, lumaVsSat], () => 0.5),
    satLut: sideBySide([satVsSat, undefined, undefined, undefined], () => 0.5),
  }
}

function scalars(values: GradeValues, pxScale: number) {
  const { gains, exposure, contrast, highlights, shadows, whites, blacks, saturation, vibrance, faded } = values
  return {
    balance: [...gains, exposure],
    tone: [contrast, highlights, shadows, whites],
    finish: [blacks, saturation, vibrance, faded],
    creative: [values.look, values.lookIntensity, values.sharpen, Math.max(LEAST_SCALE, pxScale)],
  }
}

const lanesOf = ({ offset, level }: Wheel) => [...offset, level]
const flag = (value: unknown) => (value ? 1 : 0)

/** Four tables in one, entry by entry. `neutral` stands in for those that there are none of. */
function sideBySide(tables: readonly Table[], neutral: (x: number) => number): number[] {
  return Array.from({ length: 4 * LUT_SIZE }, (_, i) => tables[i % 4]?.[i >> 2] ?? neutral((i >> 2) / (LUT_SIZE - 1)))
}
