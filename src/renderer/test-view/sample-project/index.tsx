/**
 * Describes a small film with two scenes. The active one, `main`, layers two videos, a titled
 * group, captions, two sounds and markers, while `short` holds a single text in an upright frame.
 * The pairs here are what `shore` keeps: 3.2 s each, 6.4 s together, which is just when `dusk`
 * starts and the `cut` marker stands, so a change to one has to be carried to the others.
 */
const kept = [
  [0.4, 3.6],
  [5, 8.2],
] as const

export default function Shore() {
  // The clips ask for less than the generated footage holds: `shore` goes up to 8.2 of 10 s, and
  // `dusk` plays 5.6 s of 8, `music` 12 of 14.
  return (
    <stage>
      <scene id="main" name="Main" width={1920} height={1080} fps={25} fill="black" active>
        <video id="shore" src="shore.mp4" keep={kept} width={1920} height={1080}>
          <colorGrade exposure={0.1} contrast={8} />
        </video>
        <video id="dusk" src="dusk.mp4" start={6.4} end={12} width={1920} height={1080}>
          <animation type="fade" duration={0.6} />
          <keyframeTrack id="dusk-zoom" property="scale">
            <keyframe time={0} value={1} easing="easeInOut" />
            <keyframe time={5} value={1.15} />
          </keyframeTrack>
        </video>
        <group id="names" name="Names" start={0.8} end={4.6}>
          <rect id="bar" x={120} y={820} width={12} height={132} fill="#e5ae4a" />
          <text id="title" x={160} y={812} fontSize={72} fontWeight={700} color="white">
            The long shore
          </text>
          <text id="place" x={160} y={900} fontSize={40} color="#d4d4d4">
            First light
          </text>
        </group>
        <captions id="words" src="words.srt" preset="classic" x={360} y={900} width={1200} height={120} />
        <audio id="music" src="music.wav" volume={-12} end={12}>
          <animation type="gain" duration={0.5} />
          <animation type="gain" phase="out" duration={1.5} />
        </audio>
        <audio id="waves" src="waves.wav" start={2} end={9} />
        <marker id="cut" name="Cut here" time={6.4} color="Amber" />
        <marker id="music-rises" name="Music rises" time={9} duration={1.5} color="Green" comment="Softer than before" />
      </scene>
      <scene id="short" name="Short" width={1080} height={1920} fps={25} fill="#101820">
        <text x={90} y={860} width={900} fontSize={96} align="center" color="white">
          Tomorrow
        </text>
      </scene>
    </stage>
  )
}
