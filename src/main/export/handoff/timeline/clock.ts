// Frames as other editors count them: whole, and with fractions for times, so that what touches here touches there.

import { exactRate, shownFrame } from "../../../../shared/frame-rate"

/** A fraction of seconds, never reduced. */
export interface Rational {
  num: number
  den: number
}

export interface FrameClock {
  /** Frames a second; `num` / `den` is the same rate in whole numbers. */
  value: number
  num: number
  den: number
  /** The nearest whole frame. */
  frames(seconds: number): number
  /** The frame that is on screen then. */
  shown(seconds: number): number
  rat(frames: number): Rational
  /** As FCPXML writes times: "1001/30000s". */
  time(frames: number): string
}

export function frameClock(fps: number): FrameClock {
  const exact = exactRate(fps)
  const scale = Number.isInteger(exact.num) ? 1 : 1000
  const [num, den] = [Math.round(exact.num * scale), exact.den * scale]
  const rat = (frames: number) => ({ num: frames * den, den: num })
  return {
    value: exact.value,
    num,
    den,
    frames: (seconds) => Math.round(seconds * exact.value),
    shown: (seconds) => shownFrame(seconds, exact.value),
    rat,
    time: (frames) => timeText(rat(frames)),
  }
}

export function addTimes(a: Rational, b: Rational): Rational {
  const den = (a.den / greatestDivisor(a.den, b.den)) * b.den
  return { num: a.num * (den / a.den) + b.num * (den / b.den), den }
}

export function timeText({ num, den }: Rational): string {
  return num === 0 ? "0s" : `${num}/${den}s`
}

function greatestDivisor(a: number, b: number): number {
  return b === 0 ? a : greatestDivisor(b, a % b)
}
