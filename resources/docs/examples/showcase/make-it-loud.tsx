// A short whose words dance by themselves. Each passage of the scene is a motion with words in it: write others, and
// they slam, stretch, scroll and slice just as these do. The code measures them, so all of them fit.

import type { JSX } from "solid-js"

/** @inspect color label="Hot" */
const hot = "#ff4326"
/** @inspect color label="Cool" */
const cool = "#3b3dff"
const ink = "#14110f"
const paper = "#f6efe2"

/** Seconds: 120 beats a minute. */
const BEAT = 0.5

export default function MakeItLoud() {
  return (
    <stage>
      <scene id="main" name="Short" width={1080} height={1920} fps={30} fill={ink} active>
        <group name="Slam" start={0} end={3}>
          <Slam words={["WORDS", "DON’T", "SIT", "STILL", "THEY", "SLAM"]} />
        </group>
        <group name="Stretch" start={3} end={6}>
          <Stretch word="STRETCH" />
        </group>
        <group name="Scroll" start={6} end={9}>
          <Scroll word="SCROLL" />
        </group>
        <group name="Slice" start={9} end={12}>
          <Slice word="SLICE" />
        </group>
        <group name="Stack" start={12} end={15}>
          <Stack words={["MAKE", "IT", "LOUD"]} />
        </group>
        <text
          name="Invitation"
          x={60}
          y={1510}
          width={960}
          textAlign="center"
          fontSize={64}
          fontWeight={600}
          color={paper}
          start={13.5}
          end={15}
        >
          Now write your own.
          <animation type="appearWord" duration={0.5} />
        </text>
        <group name="Drums" start={3} end={15}>
          <Drums beats={24} />
        </group>
        <audio name="Build" src="sfx/riser-short.wav" start={11.2} volume={-10} />
      </scene>
    </stage>
  )
}

// The motions

/** One word on each beat. */
function Slam(props: { words: string[] }) {
  const looks = [
    { ground: paper, color: ink },
    { ground: hot, color: paper },
    { ground: ink, color: paper },
    { ground: cool, color: paper },
  ]
  return props.words.map((word, i) => {
    const { ground, color } = looks[i % looks.length]!
    return (
      <group id={`slam-${i}`} name={word} start={i * BEAT} end={(i + 1) * BEAT}>
        <rect id={`ground-${i}`} width={1080} height={1920} fill={ground} end={BEAT} />
        <Hit id={`hit-${i}`} seconds={BEAT}>
          <Fill id={`word-${i}`} word={word} color={color} seconds={BEAT} />
        </Hit>
        <audio id={`boom-${i}`} src="sfx/impact-short.wav" volume={-6} />
      </group>
    )
  })
}

/** The letters take turns to be tall. */
function Stretch(props: { word: string }) {
  const letters = [...props.word]
  const size = WIDTH / widthOf(props.word)
  const tall = HEIGHT / (size * CAPS)
  /** How tall a letter is on a beat: a wave runs through the word, there and back. */
  const scaleOf = (letter: number, beat: number) => {
    const top = [0, 0.5, 1, 0.5, 0, 1][beat % 6]! * (letters.length - 1)
    return 1.2 + (tall - 1.2) * Math.exp(-(((letter - top) / 1.6) ** 2))
  }
  return (
    <>
      <rect width={1080} height={1920} fill={paper} end={3} />
      {letters.map((letter, i) => (
        <text
          id={`letter-${i}`}
          x={LEFT + size * widthOf(letters.slice(0, i).join(""))}
          y={TOP}
          height={HEIGHT}
          textBaseline="middle"
          fontSize={size}
          fontWeight={900}
          color={ink}
          end={3}
        >
          {letter}
          <keyframeTrack property="scaleY">
            {Array.from({ length: 6 }, (_, beat) => (
              <keyframe time={beat * BEAT} value={scaleOf(i, beat)} easing="snappy" />
            ))}
          </keyframeTrack>
        </text>
      ))}
    </>
  )
}

/** Rows of the word, which jump on by half a word with each beat. */
function Scroll(props: { word: string }) {
  const rows = 8
  const size = 1920 / rows / CAPS / 1.2
  const line = `${props.word} `
  const step = (size * widthOf(line)) / 2
  return (
    <>
      <rect width={1080} height={1920} fill={cool} end={3} />
      {Array.from({ length: rows }, (_, row) => (
        <text
          id={`row-${row}`}
          y={(row * 1920) / rows}
          height={1920 / rows}
          textBaseline="middle"
          fontSize={size}
          fontWeight={900}
          color={row % 2 ? cool : paper}
          end={3}
        >
          {line.repeat(6)}
          {row % 2 ? <stroke color={paper} width={10} join="round" /> : null}
          <keyframeTrack property="x">
            {Array.from({ length: 7 }, (_, beat) => (
              <keyframe time={beat * BEAT} value={-step * (row % 2 ? 7 - beat : 1 + beat)} easing="snappy" />
            ))}
          </keyframeTrack>
        </text>
      ))}
    </>
  )
}

/** A word that is cut into slanted slices: with each beat they jump further apart, until they are gone. */
function Slice(props: { word: string }) {
  const slices = 6
  const apart = [0, 0, 40, -60, 90, -120, 1300]
  const height = 1920 / slices
  const slant = -9
  return (
    <>
      <rect width={1080} height={1920} fill={hot} end={3} />
      {Array.from({ length: slices + 2 }, (_, i) => (
        <rect id={`slice-${i}`} width={1080} height={1920} end={3}>
          <rect
            id={`blade-${i}`}
            clipPath
            x={-600}
            y={(i - 1) * height}
            width={2280}
            height={height * Math.cos((slant * Math.PI) / 180)}
            rotation={slant}
          />
          <Fill id={`sliced-${i}`} word={props.word} color={ink} seconds={3} />
          <keyframeTrack property="x">
            {apart.map((distance, beat) => (
              <keyframe
                time={beat * BEAT}
                value={i % 2 ? distance : -distance}
                easing={beat < 5 ? "snappy" : "easeIn"}
              />
            ))}
          </keyframeTrack>
        </rect>
      ))}
    </>
  )
}

/** Words that land on each other, one with each beat. */
function Stack(props: { words: string[] }) {
  const height = (HEIGHT - 60) / props.words.length
  return props.words.map((word, i) => (
    <group id={`stacked-${i}`} name={word} start={i * BEAT} end={3}>
      <Hit id={`landing-${i}`} seconds={3}>
        <Fill
          id={`line-${i}`}
          word={word}
          y={TOP + i * height}
          height={height - 40}
          color={i === props.words.length - 1 ? hot : paper}
          seconds={3}
        />
      </Hit>
      <audio id={`thud-${i}`} src="sfx/impact-deep.wav" volume={-9} />
    </group>
  ))
}

// What they are made of

/** Where words may stand: above and below, apps put their buttons. */
const LEFT = 60
const TOP = 220
const WIDTH = 960
const HEIGHT = 1310

/** How tall capital letters are, in heights of the font. */
const CAPS = 0.73

const pen = new OffscreenCanvas(1, 1).getContext("2d")!

/** How wide a word is, in heights of the font. */
function widthOf(word: string): number {
  pen.font = "900 100px Inter"
  return pen.measureText(word).width / 100
}

/** A word that fills its box, however long it is. */
function Fill(props: { id: string; word: string; y?: number; height?: number; color: string; seconds: number }) {
  const height = () => props.height ?? HEIGHT
  const size = () => WIDTH / widthOf(props.word)
  return (
    <text
      id={props.id}
      x={LEFT}
      y={props.y ?? TOP}
      width={WIDTH}
      height={height()}
      textAlign="center"
      textBaseline="middle"
      fontSize={size()}
      fontWeight={900}
      color={props.color}
      scaleY={height() / (size() * CAPS)}
      end={props.seconds}
    >
      {props.word}
    </text>
  )
}

/** What stands in here comes down on you, and jumps with each beat from then on. */
function Hit(props: { id: string; seconds: number; children: JSX.Element }) {
  return (
    <rect id={props.id} width={1080} height={1920} end={props.seconds}>
      {props.children}
      <keyframeTrack property="scale">
        {Array.from({ length: props.seconds / BEAT }, (_, beat) => (
          <>
            <keyframe time={beat * BEAT} value={beat === 0 ? 1.6 : 1.04} easing="cubicBezier(0.1, 0.9, 0.3, 1)" />
            <keyframe time={beat * BEAT + 0.2} value={1} easing="steps(1)" />
          </>
        ))}
      </keyframeTrack>
    </rect>
  )
}

/** A kick on each beat, a clap on every other one, and ticks in between. */
function Drums(props: { beats: number }) {
  return Array.from({ length: props.beats }, (_, beat) => (
    <group id={`beat-${beat}`} name={`Beat ${beat + 1}`} start={beat * BEAT}>
      <audio id={`kick-${beat}`} src="sfx/cut_hit-sub.wav" volume={-5} />
      {beat % 2 ? <audio id={`clap-${beat}`} src="sfx/cut_hit-air.wav" volume={-10} /> : null}
      <audio id={`tick-${beat}`} src="sfx/click-bright.wav" start={BEAT / 2} volume={-9} />
    </group>
  ))
}
