// A vertical short cut from one recording: what is worth hearing, with captions, a name and music under it.
// In assets/: talk.mp4 (the recording), talk.json (its transcript) and music.mp3.

/** What stays of the recording, in seconds of its file. Everything else follows from this list. */
const kept = [
  [0.2, 1.6],
  [2.3, 4.7],
  [5.1, 7.5],
] as const

const length = kept.reduce((sum, [from, to]) => sum + to - from, 0)

export default function InterviewShort() {
  return (
    <stage>
      <scene id="main" name="Short" width={1080} height={1920} fill="black" active>
        <video id="talk" src="talk.mp4" keep={kept} width={1080} height={1920}>
          <colorGrade exposure={0.15} contrast={12} temperature={8} />
          <keyframeTrack name="Closer in every other part" property="scale">
            {kept.map(([from], part) => (
              <keyframe time={from} value={part % 2 ? 1.12 : 1} easing="steps(1)" />
            ))}
          </keyframeTrack>
        </video>
        <rect name="Shade under the captions" y={1100} width={1080} height={820} end={length}>
          <linearGradientPaint rotation={90}>
            <colorStop color="black" opacity={0} />
            <colorStop color="black" opacity={0.7} offset={1} />
          </linearGradientPaint>
        </rect>

        <text
          name="Who speaks"
          x={96}
          y={264}
          fontSize={44}
          leading={1.2}
          color="#fde68a"
          background="#111827"
          backgroundOpacity={0.85}
          backgroundPadding={24}
          backgroundRadius={16}
          start={0.3}
          end={3.3}
        >
          {"Dana Okafor\nbaker, up since three"}
          <textRange end={11} fontSize={64} fontWeight={800} color="white" />
          <animation type="slideRight" duration={0.4} />
          <animation type="fade" phase="out" duration={0.3} />
        </text>

        <captions src="talk.json" follow="talk" preset="punch" fontSize={92} width={936} height={260} y={1240} />

        <audio src="music.mp3" volume={-22} end={length}>
          <animation type="gain" duration={0.3} />
          <animation type="gain" phase="out" duration={0.8} />
        </audio>
      </scene>
    </stage>
  )
}
