// A logo out of sparks. They read where to fly from the logo's own vector file, so another file in assets/ makes them
// gather in another shape. Nobody could place six thousand sparks by hand: here, a function tells where each one is.

import { type SurfaceNode, useTicker } from "@pelmor/jsx"
import { createEffect } from "solid-js"
import mark from "./assets/lumen-mark.json"

/** @inspect number min=500 max=12000 step=500 label="Sparks" */
const count = 6000

/** When the sparks burst, in seconds. The logo below starts at the same time. */
const HIT = 6

export default function LumenReveal() {
  const { time } = useTicker()
  return (
    <stage>
      <scene id="main" name="Reveal" width={1920} height={1080} fps={30} fill="#070a1c" active>
        <rect name="Dawn" width={1920} height={1080} start={6} end={12}>
          <radialGradientPaint y={0.46} scale={1.2}>
            <colorStop color="#ff9a4a" opacity={0.55} />
            <colorStop color="#7a2f6b" opacity={0.35} offset={0.45} />
            <colorStop color="#070a1c" opacity={0} offset={1} />
          </radialGradientPaint>
          <animation type="fade" duration={2} />
        </rect>
        <surface name="Sparks" ref={(node) => drawSparks(node, time)} width={1920} height={1080} end={9} />
        <lottie name="Logo" src="lumen-mark.json" x={600} y={150} width={720} height={480} start={6} end={12} />
        <text
          name="Name"
          y={670}
          width={1920}
          textAlign="center"
          fontFamily="Montserrat"
          fontSize={160}
          fontWeight={600}
          letterSpacing={32}
          color="#fff4e0"
          start={6.8}
          end={12}
        >
          lumen
          <animation type="appearChar" duration={0.7} />
        </text>
        <text
          name="Line"
          y={900}
          width={1920}
          textAlign="center"
          fontFamily="Montserrat"
          fontSize={48}
          fontWeight={500}
          color="#f0c49c"
          start={7.8}
          end={12}
        >
          Every morning, somewhere.
          <animation type="fade" duration={0.8} />
        </text>
        <rect name="Flash" width={1920} height={1080} start={6} end={6.6}>
          <radialGradientPaint y={0.46} scale={1.6}>
            <colorStop color="#fff6e3" />
            <colorStop color="#ffc072" opacity={0.8} offset={0.3} />
            <colorStop color="#ff7a3c" opacity={0} offset={1} />
          </radialGradientPaint>
          <keyframeTrack property="opacity">
            <keyframe time={0} value={1} easing="easeOut" />
            <keyframe time={0.6} value={0} />
          </keyframeTrack>
        </rect>
        <group name="Sound">
          <audio src="sfx/whoosh_long-build.wav" start={0} volume={-8} />
          <audio src="sfx/whoosh_long-build.wav" start={1.3} volume={-6} pan={-50} />
          <audio src="sfx/whoosh_long-build.wav" start={2.6} volume={-5} pan={50} />
          <audio src="sfx/riser-dark.wav" start={4.2} volume={-8} />
          <audio src="sfx/impact-deep.wav" start={6} volume={-3} />
          <audio src="sfx/sub_drop-sink.wav" start={6.1} volume={-8} />
          {[6.8, 7.3, 7.8, 8.8, 9.3, 9.8].map((time, i) => (
            <audio id={`morning-${i}`} src="sfx/mallet-marimba.wav" start={time} volume={-6 - i} />
          ))}
          <audio src="sfx/notify-soft.wav" start={6.8} volume={-10} />
          <audio src="sfx/mallet-glock.wav" start={7.8} volume={-12} />
          <audio src="sfx/mallet-glock.wav" start={9.8} volume={-14} />
          {sparks.slice(0, 60).map(({ lands }, i) => (
            <audio id={`crackle-${i}`} src="sfx/hover_tick-soft.wav" start={lands} volume={-9} pan={i % 2 ? 60 : -60} />
          ))}
        </group>
      </scene>
    </stage>
  )
}

/** As good as chance, and the same each time: a film has to look alike whenever it is played. */
const chance = (seed: number) => Math.abs(Math.sin(seed * 12.9898) * 43758.5453) % 1
const mix = (from: number, to: number, share: number) => from + (to - from) * share

/** The shapes of the logo: corners, and the handles that bend the lines before and after each of them. */
const shapes = mark.layers[0]!.shapes.map((shape) => shape.it[0]!.ks!.k)

/** A point somewhere in the logo, more often near an edge. */
function pointInLogo(seed: number): { x: number; y: number } {
  const { v: corners, i: before, o: after } = shapes[Math.floor(chance(seed) * shapes.length)]!
  const from = Math.floor(chance(seed + 0.1) * corners.length)
  const to = (from + 1) % corners.length
  const t = chance(seed + 0.2)
  const inwards = chance(seed + 0.3) ** 2
  const [x, y] = [0, 1].map((axis) => {
    const [a, d] = [corners[from]![axis]!, corners[to]![axis]!]
    const [b, c] = [a + after[from]![axis]!, d + before[to]![axis]!]
    const edge = (1 - t) ** 3 * a + 3 * (1 - t) ** 2 * t * b + 3 * (1 - t) * t ** 2 * c + t ** 3 * d
    const middle = corners.reduce((sum, corner) => sum + corner[axis]!, 0) / corners.length
    return mix(edge, middle, inwards)
  })
  return { x: x!, y: y! }
}

/** Each spark begins in one of a galaxy's two arms and lands in the logo. */
const sparks = Array.from({ length: count }, (_, i) => {
  const { x, y } = pointInLogo(i)
  const far = mix(150, 1300, chance(i + 0.4))
  return {
    far,
    arm: (i % 2) * Math.PI + 2.4 * Math.log(far) + 1.1 * (chance(i + 0.5) - 0.5),
    reach: Math.hypot(x, y),
    angle: Math.atan2(y, x),
    lands: mix(3.4, 5.7, chance(i + 0.6) ** 0.7),
    speed: mix(0.2, 1.3, chance(i + 0.7)),
  }
})

/** Where a spark is at a time, seen from the middle of the logo. */
function placeOf({ far, arm, reach, angle, lands, speed }: (typeof sparks)[number], time: number) {
  if (time < HIT) {
    const share = Math.min(1, time / lands)
    const home = share * share * (3 - 2 * share)
    const r = mix(far, reach, home)
    const turn = mix(arm + 0.5 * time, angle + 2 * Math.PI, home)
    // From the side, the galaxy is flat.
    return { x: r * Math.cos(turn), y: r * Math.sin(turn) * mix(0.4, 1, home) }
  }
  const since = time - HIT
  const flown = speed * (1 - Math.exp(-2.2 * since))
  const r = reach + 1100 * flown
  return { x: r * Math.cos(angle + 0.5 * flown), y: r * Math.sin(angle + 0.5 * flown) + 60 * since ** 2 }
}

/** Draws all sparks whenever the time changes, each as a short line along its way. */
function drawSparks({ element }: SurfaceNode, time: () => number) {
  createEffect(() => {
    const now = time()
    const pen = element.getContext("2d")!
    pen.resetTransform()
    pen.clearRect(0, 0, element.width, element.height)
    pen.translate(960, 510)
    pen.globalCompositeOperation = "lighter"
    pen.globalAlpha = now < HIT ? mix(0.6, 1, now / HIT) : Math.exp(-1.8 * (now - HIT))
    pen.lineCap = "round"
    for (const [kind, color] of ["#ff6f2a", "#ffae4d", "#ffe0a8"].entries()) {
      pen.strokeStyle = color
      pen.lineWidth = 3.5 - 0.8 * kind
      pen.beginPath()
      for (let i = kind; i < sparks.length; i += 3) {
        const [tail, head] = [placeOf(sparks[i]!, now - 0.03), placeOf(sparks[i]!, now)]
        pen.moveTo(tail.x, tail.y)
        pen.lineTo(head.x + 0.1, head.y)
      }
      pen.stroke()
    }
  })
}
