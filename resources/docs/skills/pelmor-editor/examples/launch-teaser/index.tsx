// A teaser of 12 seconds without any footage: a question, the answer, three reasons, and where to go.
// Each passage is a group in the scene, which people can move by hand, and a component fills it: the clips in it keep
// their times.

const ink = "#f8fafc"
const quiet = "#94a3b8"
const accent = "#fbbf24"

/**
 * The groups follow each other without gaps because each `start` equals the previous start plus
 * the length of that passage: 0 + 2.6, 2.6 + 3 = 5.6, 5.6 + 3.4 = 9, and 9 + 3 = 12, where the
 * glow ends too. Times inside a passage count from its group's start, so a passage that gets
 * longer or shorter needs the later starts, and the glow's end and last keyframe, moved with it.
 */
export default function LaunchTeaser() {
  return (
    <stage>
      <scene id="main" name="Teaser" width={1920} height={1080} fps={30} fill="#0b1120" active>
        <rect name="Glow" width={1920} height={1080} end={12}>
          <radialGradientPaint x={0.8} y={0.2} scale={1.3}>
            <colorStop color="#1e3a8a" opacity={0.9} />
            <colorStop color="#1e3a8a" opacity={0} offset={1} />
            <keyframeTrack property="x">
              <keyframe time={0} value={0.8} easing="easeInOut" />
              <keyframe time={12} value={0.3} />
            </keyframeTrack>
          </radialGradientPaint>
        </rect>
        <group name="Question">
          <Question />
        </group>
        <group name="Answer" start={2.6}>
          <Answer />
        </group>
        <group name="Reasons" start={5.6}>
          <Reasons />
        </group>
        <group name="End card" start={9}>
          <EndCard />
        </group>
      </scene>
    </stage>
  )
}

/**
 * The second line waits until 0.7, just after the first has finished appearing at 0.6. Both end at
 * 2.6, the moment the answer's group starts.
 */
function Question() {
  return (
    <>
      <text x={160} y={420} fontSize={130} fontWeight={700} color={ink} end={2.6}>
        Still carrying your
        <animation type="appearWord" duration={0.6} />
      </text>
      <text x={160} y={570} fontSize={130} fontWeight={700} color={accent} start={0.7} end={2.6}>
        bike upstairs?
        <animation type="slideUp" duration={0.4} />
      </text>
    </>
  )
}

/**
 * The corner radius of 290 is half of the 580 pixel box, which makes it a disc. The weight is a
 * child of the disc, so the scale track grows both from nothing in 0.7 seconds, about the disc's
 * middle.
 */
function Answer() {
  return (
    <>
      <rect x={1130} y={250} width={580} height={580} cornerRadius={290} fill={accent} end={3}>
        <text
          width={580}
          height={580}
          textAlign="center"
          textBaseline="middle"
          fontSize={200}
          fontWeight={900}
          color="#0b1120"
          end={3}
        >
          8 kg
        </text>
        <keyframeTrack property="scale">
          <keyframe time={0} value={0} easing="snappy" />
          <keyframe time={0.7} value={1} />
        </keyframeTrack>
      </rect>
      <text x={160} y={400} fontSize={200} fontWeight={900} letterSpacing={-6} color={ink} start={0.1} end={3}>
        Feder
        <animation type="slideRight" duration={0.5} />
      </text>
      <text x={168} y={640} fontSize={56} color={quiet} start={0.4} end={3}>
        The city bike that folds flat
        <animation type="fade" duration={0.5} />
      </text>
    </>
  )
}

/**
 * The layout below has room for three: columns start at 160, 720 and 1280, and the last ends at
 * 1760. A fourth would start at 1840 and run off the 1920 pixel frame.
 */
const reasons = [
  { number: "5 s", label: "to fold" },
  { number: "60 km", label: "on one charge" },
  { number: "0", label: "greasy trousers" },
]

/**
 * Each reason enters 0.25 seconds after the one before, and its clips run on the clock of its own
 * group. Their end is shortened by the same delay so that all leave together: the third starts at
 * 0.5 and lasts 2.9, which is 3.4 again. The slide belongs to the inner group, so line, number and
 * label move as one.
 */
function Reasons() {
  return (
    <>
      {reasons.map(({ number, label }, i) => (
        <group id={`reason-${i}`} x={160 + i * 560} y={400} start={i * 0.25}>
          <rect id={`line-${i}`} width={480} height={6} fill={accent} end={3.4 - i * 0.25} />
          <text id={`number-${i}`} y={40} fontSize={150} fontWeight={800} color={ink} end={3.4 - i * 0.25}>
            {number}
          </text>
          <text id={`label-${i}`} y={230} fontSize={56} color={quiet} end={3.4 - i * 0.25}>
            {label}
          </text>
          <animation type="slideUp" duration={0.5} />
        </group>
      ))}
    </>
  )
}

/**
 * Both texts are as wide as the frame and their group has no offset, so centring them in their
 * boxes centres them on screen. The second line follows 0.3 seconds after the first, and both end
 * with the glow at 12 seconds of the scene.
 */
function EndCard() {
  return (
    <>
      <text
        width={1920}
        y={380}
        textAlign="center"
        fontSize={170}
        fontWeight={900}
        letterSpacing={-4}
        color={ink}
        end={3}
      >
        Feder
        <animation type="fade" duration={0.4} />
      </text>
      <text width={1920} y={610} textAlign="center" fontSize={60} fontWeight={600} color={accent} start={0.3} end={3}>
        Test rides from 4 May
        <animation type="fade" duration={0.4} />
      </text>
    </>
  )
}
