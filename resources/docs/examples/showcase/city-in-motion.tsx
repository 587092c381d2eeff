// Five charts from one table. The map's riders, the line, the race, the ring and the number all come from the trips
// below, and so do their sounds: change a number, and the whole film tells the new story.

import type { SurfaceNode, TextProps } from "@pelmor/jsx"
import { createEffect } from "solid-js"

/** Rented bikes in each hour from 5 in the morning to midnight, by the part of town where the ride began. */
const trips = {
  Harbour: [31, 120, 340, 560, 390, 280, 300, 360, 340, 310, 360, 480, 690, 610, 450, 330, 240, 150, 70],
  "Old Town": [14, 40, 120, 210, 290, 380, 470, 560, 540, 500, 490, 510, 560, 590, 620, 570, 450, 320, 180],
  University: [10, 60, 310, 720, 640, 410, 330, 420, 390, 350, 330, 360, 420, 330, 260, 210, 170, 110, 60],
  Station: [140, 420, 790, 680, 330, 220, 210, 240, 230, 250, 330, 520, 640, 420, 260, 180, 130, 90, 50],
  Gardens: [6, 18, 50, 90, 150, 230, 310, 340, 380, 420, 460, 470, 430, 380, 320, 210, 110, 50, 18],
}
/**
 * Added to a place in the rows above, which count from 0, this gives the hour on the clock: place
 * 3 is 8 in the morning.
 */
const FIRST_HOUR = 5

/** Where each part of town lies on the map, counted in streets, and its colour. */
const places = [
  { column: 2, row: 6, color: "#2563eb" },
  { column: 4, row: 5, color: "#f2552c" },
  { column: 7, row: 3, color: "#0d9488" },
  { column: 3, row: 3, color: "#f5b301" },
  { column: 7, row: 7, color: "#7c9a2e" },
]

const paper = "#faf5ea"
const ink = "#1d1b2e"
const quiet = "#8b8698"

/**
 * Starts from 0, so an empty list gives 0. Stripe needs that for its first part of town, which has
 * nothing before it.
 */
const sum = (numbers: number[]) => numbers.reduce((all, number) => all + number, 0)
/**
 * Joins trips and places by position alone, so both must keep the same order and length. A town
 * without a place would get no column, row or color, and the `!` would keep the compiler quiet
 * about it.
 */
const towns = Object.entries(trips).map(([name, hours], i) => ({ name, hours, all: sum(hours), ...places[i]! }))
/**
 * With the numbers above this is 30,287. Ring and Stripe divide by it, so it must not be 0.
 */
const total = sum(towns.map(({ all }) => all))
/** All trips of each hour. */
const hourly = towns[0]!.hours.map((_, hour) => sum(towns.map(({ hours }) => hours[hour]!)))
/**
 * Taken from the first town, 19 here. The other rows are read by the same positions, so all of
 * them need the same length.
 */
const HOURS = hourly.length
/**
 * Takes a position in the rows, not an hour of the clock: 0 gives "05:00" and 18 gives "23:00".
 */
const clockTime = (hour: number) => `${String(hour + FIRST_HOUR).padStart(2, "0")}:00`
/**
 * The language is fixed, so the thousands are parted by a comma wherever the film is made.
 * Odometer looks for that very comma.
 */
const written = (number: number) => number.toLocaleString("en")

/**
 * The passages follow each other without a gap. Times within a group count from the group's own
 * start, so the line, from 5 to 9, hands its children an end of 4. Whoever makes a passage longer
 * has to change its children's end, the start and end of all later groups, and the length of
 * Pulse.
 */
export default function CityInMotion() {
  return (
    <stage>
      <scene id="main" name="Story" width={1080} height={1080} fps={30} fill={paper} active>
        <group name="Map" start={0} end={5}>
          <CityMap seconds={5} />
          <text
            x={72}
            y={64}
            fontFamily="Figtree"
            fontSize={76}
            fontWeight={800}
            leading={1.05}
            color={ink}
            background={paper}
            backgroundPadding={28}
            backgroundRadius={20}
            end={5}
          >
            {"One city, one day,\nevery rented bike"}
          </text>
          <Clock x={72} seconds={5} />
        </group>
        <group name="Line" start={5} end={9}>
          <text x={72} y={64} fontFamily="Figtree" fontSize={76} fontWeight={800} leading={1.05} color={ink} end={4}>
            {"It wakes up at eight\nand heads home at five"}
          </text>
          <Line seconds={2.6} end={4} />
        </group>
        <group name="Race" start={9} end={14}>
          <text x={72} y={64} fontFamily="Figtree" fontSize={76} fontWeight={800} leading={1.05} color={ink} end={5}>
            {"Trains win the morning,\nthe night is Old Town’s"}
          </text>
          <Race seconds={4.4} end={5} />
        </group>
        <group name="Ring" start={14} end={17.5}>
          <text x={72} y={64} fontFamily="Figtree" fontSize={76} fontWeight={800} leading={1.05} color={ink} end={3.5}>
            Everybody had a share
          </text>
          <Ring end={3.5} />
        </group>
        <group name="Number" start={17.5} end={21}>
          <Odometer value={total} end={3.5} />
          <Stripe end={3.5} />
          <audio src="sfx/notify-soft.wav" start={1.6} volume={-8} />
          <text
            y={700}
            width={1080}
            textAlign="center"
            fontFamily="Figtree"
            fontSize={76}
            fontWeight={800}
            color={ink}
            start={1.6}
            end={3.5}
          >
            rides in a single day
            <animation type="slideUp" duration={0.5} />
          </text>
        </group>
        <group name="Pulse" end={21}>
          <Pulse />
        </group>
      </scene>
    </stage>
  )
}

// The map

const STREET = 120
/** As good as chance, and the same each time. */
const chance = (seed: number) => Math.abs(Math.sin(seed * 12.9898) * 43758.5453) % 1

/** One rider for so many trips sets off in their hour, follows a street and turns into another one. */
const riders = towns.flatMap(({ hours, column, row, color }, town) => {
  /** Each part of town has its own lane. */
  const lane = (town - 2) * 7
  // Rounds to a whole street before the lane is added, so riders of one town keep the same offset,
  // from -14 for the first town to 14 for the fifth. A spread of 4 around column 2 gives streets 0
  // to 4.
  const street = (middle: number, seed: number, spread: number) =>
    Math.round(middle + (chance(seed) - 0.5) * spread) * STREET + lane
  // 560 trips become 5 riders. Fewer than 55 trips round to none, so the quietest hours of a town
  // can stay empty.
  return hours.flatMap((count, hour) =>
    Array.from({ length: Math.round(count / 110) }, (_, i) => {
      // Stays unique while an hour has at most 20 riders, that is, fewer than 2,255 trips; beyond
      // that it would run into the next hour's numbers. It names the trails and also seeds the
      // chance below.
      const id = town * 1000 + hour * 20 + i
      // Each call adds its own fraction to the id. With the same seed, column and row would be
      // shifted alike and riders would line up on a diagonal.
      const from = { x: street(column, id, 4), y: street(row, id + 0.3, 4) }
      // Goals lie anywhere from street 1 to street 9, whatever the town, so riders spread over the
      // whole map.
      const to = { x: street(5, id + 0.5, 8), y: street(5, id + 0.7, 8) }
      // A share of the day from 0 to below 1, not seconds: CityMap multiplies it by its own
      // length. The 0.7 lets riders set off in the first part of their hour only.
      return { id, color, from, to, leaves: (hour + chance(id + 0.9) * 0.7) / HOURS }
    }),
  )
})

/**
 * The ground begins at -360, exactly three streets outside the frame. This leaves spare ground for
 * the tilt, and keeps the drawn streets on the same multiples of STREET as the riders.
 */
function CityMap(props: { seconds: number }) {
  // In units of the map per second of film, so a way of 550 takes half a second.
  const speed = 1100
  return (
    <rect width={1080} height={1080} rotation={-14} end={props.seconds}>
      <surface x={-360} y={-360} width={1800} height={1800} ref={drawStreets} end={props.seconds} />
      {riders.map(({ id, color, from, to, leaves }) => {
        // Takes its height from the start and its column from the goal. The first trail therefore
        // runs only across and the second only down or up, which is what Trail relies on.
        const corner = { x: to.x, y: from.y }
        const sets = leaves * props.seconds
        // The second trail starts at the moment the first is fully grown, so the two look like one
        // rider turning. Where less than 0.1 seconds of the map would be left, the second is not
        // made at all.
        const turns = sets + Math.abs(to.x - from.x) / speed
        const arrives = turns + Math.abs(to.y - from.y) / speed
        return (
          <>
            <Trail id={`along-${id}`} color={color} from={from} to={corner} start={sets} end={turns} />
            {turns < props.seconds - 0.1 ? (
              <Trail id={`down-${id}`} color={color} from={corner} to={to} start={turns} end={arrives} />
            ) : null}
          </>
        )
      })}
      <keyframeTrack property="scale">
        <keyframe time={0} value={1.5} easing="easeOut" />
        <keyframe time={props.seconds} value={1.25} />
      </keyframeTrack>
    </rect>
  )
}

type Point = { x: number; y: number }

/** A line that grows along a street, and fades when its rider is gone. */
function Trail(props: { id: string; color: string; from: Point; to: Point; start: number; end: number }) {
  const thick = 7
  // Keyframes count from the trail's own start, so they need its length rather than its end. These
  // small functions read the props when asked, as Solid wants it, instead of copying them once.
  const grown = () => props.end - props.start
  // An exact comparison is enough, since the corner copies its numbers from the two ends.
  const isAcross = () => props.from.y === props.to.y
  const side = () => (isAcross() ? "x" : "y")
  // A rect grows only to the right and down. For the other directions its position moves back
  // while its size grows: from 600 to 240, x falls to 240 and the width rises from 7 to 367, so
  // the right edge stays at 607. The extra 0.8 seconds at the end make room for the fade of 0.7.
  return (
    <rect
      id={props.id}
      x={props.from.x}
      y={props.from.y}
      width={thick}
      height={thick}
      cornerRadius={thick / 2}
      fill={props.color}
      start={props.start}
      end={props.end + 0.8}
    >
      <keyframeTrack property={side()}>
        <keyframe time={0} value={props.from[side()]} />
        <keyframe time={grown()} value={Math.min(props.from[side()], props.to[side()])} />
      </keyframeTrack>
      <keyframeTrack property={isAcross() ? "width" : "height"}>
        <keyframe time={0} value={thick} />
        <keyframe time={grown()} value={Math.abs(props.from[side()] - props.to[side()]) + thick} />
      </keyframeTrack>
      <animation type="fade" phase="out" duration={0.7} />
    </rect>
  )
}

function drawStreets({ element }: SurfaceNode) {
  // Solid runs effects after the rendering work, so the drawing is put off until then.
  createEffect(() => {
    const pen = element.getContext("2d")!
    pen.fillStyle = "#e6decd"
    // Paints everything in the colour of the streets; what the blocks below leave uncovered is the
    // street.
    pen.fillRect(0, 0, 1800, 1800)
    // Blocks are 34 narrower than a street's distance and begin at 17, half of that. The first
    // ends at 103 and the next begins at 137, which puts the middle of the street at 120, where
    // riders without a lane offset go.
    for (let x = 17; x < 1800; x += STREET) {
      for (let y = 17; y < 1800; y += STREET) {
        // Less the 360 by which the surface is moved, the centre is 860, close to the Gardens at
        // column 7, row 7, which is 840. If that place moves, this has to move too.
        const isGarden = Math.hypot(x - 1220, y - 1220) < 200
        // Weighs x by 7, so that blocks mirrored across the diagonal don't share a seed. About one
        // block in five gets the darker tone.
        pen.fillStyle = isGarden ? "#cfdcae" : chance(x * 7 + y) > 0.8 ? "#f2e9d6" : "#fbf6eb"
        pen.beginPath()
        pen.roundRect(x, y, STREET - 34, STREET - 34, 10)
        pen.fill()
      }
    }
    // Comes after the blocks because it has to cover them.
    pen.fillStyle = "#b9d8e6"
    pen.beginPath()
    pen.moveTo(0, 0)
    pen.bezierCurveTo(600, 300, 420, 800, 470, 1050)
    // Its first handle goes on in nearly the same direction as the last one of the curve before,
    // so the bank shows no corner at 470, 1050.
    pen.bezierCurveTo(520, 1350, 560, 1500, 700, 1800)
    pen.lineTo(0, 1800)
    // Filling closes the shape by itself, along the left edge back to the start.
    pen.fill()
  })
}

/** Small texts look alike. */
function Label(props: TextProps) {
  // The props come last, so whatever a caller gives wins over the looks set here, and the words
  // inside arrive with them as children.
  return <text id={props.id} fontFamily="Figtree" fontSize={44} fontWeight={700} color={ink} {...props} />
}

/** Tells the hour while the day goes by. */
function Clock(props: { x: number; seconds: number }) {
  // Five seconds over 19 hours give each about 0.26 seconds. Each group ends as the next one
  // starts, so one time at most is to be seen.
  const hour = props.seconds / HOURS
  return hourly.map((_, i) => (
    <group id={`hour-${i}`} name={clockTime(i)} start={i * hour} end={(i + 1) * hour}>
      <Label
        id={`clock-${i}`}
        x={props.x}
        y={930}
        fontSize={64}
        fontWeight={800}
        color={paper}
        background={ink}
        backgroundPadding={22}
        backgroundRadius={16}
        end={hour}
      >
        {clockTime(i)}
      </Label>
      <audio id={`tick-${i}`} src="sfx/hover_tick-soft.wav" volume={-4} />
    </group>
  ))
}

// The line

const plot = { x: 72, y: 330, width: 936, height: 600 }
/**
 * The scale for yOf: both the drawing and the dots use it, so they can't drift apart.
 */
const most = Math.max(...hourly)
/**
 * Nineteen hours have 18 gaps between them, so the first lies at 0 and the last at the full width
 * of 936, 52 apart.
 */
const xOf = (hour: number) => (hour / (HOURS - 1)) * plot.width
/**
 * Canvas heights count downwards, so no trips lie at 600. The busiest hour, 2,740 trips, reaches
 * 84: the 0.86 keeps 14 percent free above it.
 */
const yOf = (count: number) => plot.height * (1 - (0.86 * count) / most)

/** The busiest hours of the morning and of the evening. */
const peaks = [hourly.slice(0, 7), hourly].map((hours) => hourly.indexOf(Math.max(...hours)))

/**
 * A clip that widens uncovers a finished drawing. Each peak starts after the same share of the
 * time as its share of the width: 8 o'clock is 3 of 18 gaps, so 0.43 of 2.6 seconds. Another pace
 * for the clip needs another start here. The 70 added to surface and clip hold the hours written
 * below the plot.
 */
function Line(props: { seconds: number; end: number }) {
  return (
    <>
      <surface {...plot} height={plot.height + 70} ref={drawLine} end={props.end}>
        <rect clipPath height={plot.height + 70} end={props.end}>
          <keyframeTrack property="width">
            <keyframe time={0} value={0} />
            <keyframe time={props.seconds} value={plot.width} />
          </keyframeTrack>
        </rect>
      </surface>
      {peaks.map((hour) => (
        <group
          id={`peak-${hour}`}
          x={plot.x + xOf(hour)}
          y={plot.y + yOf(hourly[hour]!)}
          start={(props.seconds * hour) / (HOURS - 1)}
          end={props.end}
        >
          <rect
            id={`dot-${hour}`}
            x={-17}
            y={-17}
            width={34}
            height={34}
            cornerRadius={17}
            fill={paper}
            end={props.end}
          >
            <stroke color={ink} width={10} />
            <animation type="grow" duration={0.3} />
          </rect>
          <Label
            id={`count-${hour}`}
            x={-150}
            y={-100}
            width={300}
            textAlign="center"
            fontSize={48}
            fontWeight={800}
            end={props.end}
          >
            {written(hourly[hour]!)}
            <animation type="slideUp" duration={0.3} />
          </Label>
          <audio id={`ding-${hour}`} src="sfx/mallet-glock.wav" volume={-10} />
        </group>
      ))}
    </>
  )
}

/** The parts of town, piled up; their upper edge is the line. */
function drawLine({ element }: SurfaceNode) {
  createEffect(() => {
    const pen = element.getContext("2d")!
    // Carries the upper edge of all towns drawn so far, which is the lower edge of the next one.
    const below = hourly.map(() => 0)
    for (const { hours, color } of towns) {
      pen.fillStyle = color
      pen.beginPath()
      // Has to run before the counts are added, while these are still the old heights. On an empty
      // path the first lineTo only sets the starting point.
      below.forEach((count, hour) => pen.lineTo(xOf(hour), yOf(count)))
      hours.forEach((count, hour) => (below[hour]! += count))
      // Goes back from right to left, so the outline runs around the area and doesn't cross
      // itself. At 8 o'clock Harbour fills 0 to 560 and Old Town 560 to 770.
      below
        .map((count, hour) => [xOf(hour), yOf(count)] as const)
        .reverse()
        .forEach((point) => pen.lineTo(...point))
      pen.fill()
    }
    pen.strokeStyle = ink
    pen.lineWidth = 12
    pen.lineJoin = "round"
    pen.beginPath()
    // By now all towns are added, so this equals the hourly totals. Drawn last, the line isn't
    // covered by any of the areas.
    below.forEach((count, hour) => pen.lineTo(xOf(hour), yOf(count)))
    pen.stroke()
    pen.fillStyle = quiet
    pen.font = "600 38px Figtree"
    pen.textAlign = "center"
    // Writes 06:00, 10:00, 14:00, 18:00 and 22:00. The first and last hour are left out, since
    // centred words would be cut at the edges of the surface.
    for (let hour = 1; hour < HOURS - 1; hour += 4) pen.fillText(clockTime(hour), xOf(hour), plot.height + 56)
  })
}

// The race

const ROW = 130

function Race(props: { seconds: number; end: number }) {
  // An hour's number shows from i * hour on, while bar and row reach their new state at (i + 1) *
  // hour. With 4.4 of 5 seconds used, the final order stands still for the last 0.6.
  const hour = props.seconds / HOURS
  /** All trips until each hour, and the places that follow from them. */
  const counts = towns.map(({ hours }) => hours.map((_, i) => sum(hours.slice(0, i + 1))))
  // Counts the towns strictly ahead, so the leader gets 0. After the first hour that is Station
  // with 140, then Harbour with 31 and Old Town with 14. Equal totals would share a rank and so a
  // row.
  const rank = (town: number, i: number) => counts.filter((count) => count[i]! > counts[town]![i]!).length
  const longest = Math.max(...counts.map((count) => count.at(-1)!))
  // At least 8, the width a bar starts with, so the 6 trips of Gardens still show. The longest bar
  // gets 560.
  const lengthOf = (count: number) => Math.max(8, (count / longest) * 560)
  // A sound marks each change at the top: a town is first now and wasn't an hour before. That
  // happens at positions 8, 11 and 14, for University, Station and Old Town. The very first leader
  // makes none, as there is no hour before.
  return towns.map(({ name, color }, town) => (
    <group id={`row-${name}`} name={name} x={72} end={props.end}>
      <Label id={`name-${name}`} width={220} height={100} textBaseline="middle" end={props.end}>
        {name}
      </Label>
      <rect id={`bar-${name}`} x={236} width={8} height={100} cornerRadius={16} fill={color} end={props.end}>
        <keyframeTrack property="width">
          {counts[town]!.map((count, i) => (
            <keyframe time={(i + 1) * hour} value={lengthOf(count)} />
          ))}
        </keyframeTrack>
      </rect>
      <group id={`end-${name}`} end={props.end}>
        {counts[town]!.map((count, i) => (
          <Label
            id={`count-${name}-${i}`}
            height={100}
            textBaseline="middle"
            color={quiet}
            start={i * hour}
            end={i < HOURS - 1 ? (i + 1) * hour : props.end}
          >
            {written(count)}
          </Label>
        ))}
        <keyframeTrack property="x">
          {counts[town]!.map((count, i) => (
            <keyframe time={(i + 1) * hour} value={lengthOf(count) + 256} />
          ))}
        </keyframeTrack>
      </group>
      <keyframeTrack property="y">
        {counts[town]!.map((_, i) => (
          <keyframe time={(i + 1) * hour} value={320 + rank(town, i) * ROW} easing="easeInOut" />
        ))}
      </keyframeTrack>
      {counts[town]!.map((_, i) =>
        i > 0 && rank(town, i) === 0 && rank(town, i - 1) > 0 ? (
          <audio id={`leads-${name}-${i}`} src="sfx/notify-ding.wav" start={i * hour} volume={-14} />
        ) : null,
      )}
    </group>
  ))
}

// The ring

function Ring(props: { end: number }) {
  const middle = { x: 540, y: 630 }
  // A tie keeps the town that comes first. Old Town has 7,414 of 30,287 trips, about 4.09 to one,
  // hence "1 in 4".
  const first = towns.reduce((most, town) => (town.all > most.all ? town : most))
  // Moves on with each town in the map below, so the arcs join only while that runs in order.
  let turned = 0
  return (
    <>
      {towns.map(({ name, all, color }, i) => {
        // Kept before the next line moves it on, since both ends of the arc are needed.
        const from = turned
        turned += all / total
        // The middle of the arc, where its label goes. Without the quarter taken off, the ring
        // would start on the right instead of at the top. Harbour covers 0 to 0.21, so its label
        // stands at the upper right.
        const angle = ((from + turned) / 2 - 0.25) * 2 * Math.PI
        // Shares are rounded one by one and needn't add up to 100: here they are 21, 24, 19, 20
        // and 15, which makes 99.
        return (
          <group id={`share-${name}`} name={name} start={0.2 + i * 0.25} end={props.end}>
            <surface
              id={`arc-${name}`}
              x={middle.x - 280}
              y={middle.y - 280}
              width={560}
              height={560}
              ref={drawArc(from, turned, color)}
              end={props.end}
            >
              <animation type="grow" duration={0.35} />
              <animation type="fade" duration={0.15} />
            </surface>
            <Label
              id={`label-${name}`}
              x={middle.x + 400 * Math.cos(angle) - 130}
              y={middle.y + 370 * Math.sin(angle) - 52}
              width={260}
              textAlign="center"
              fontSize={42}
              leading={1.1}
              end={props.end}
            >
              {`${name}\n${Math.round((100 * all) / total)} %`}
              <animation type="fade" duration={0.3} />
            </Label>
            <audio id={`pop-${name}`} src="sfx/ui_pop-soft.wav" volume={-8} />
          </group>
        )
      })}
      <Label
        x={middle.x - 150}
        y={middle.y - 150}
        width={300}
        height={300}
        textAlign="center"
        textBaseline="middle"
        fontSize={50}
        fontWeight={800}
        leading={1.1}
        color={first.color}
        start={1.6}
        end={props.end}
      >
        {`1 in ${Math.round(total / first.all)}\nstarts in\n${first.name}`}
        <animation type="fade" duration={0.4} />
      </Label>
    </>
  )
}

/**
 * Takes the numbers first and gives back the function for ref, so each surface draws with its own
 * share and colour.
 */
const drawArc =
  (from: number, to: number, color: string) =>
  ({ element }: SurfaceNode) =>
    createEffect(() => {
      const pen = element.getContext("2d")!
      const angle = (share: number) => (share - 0.25) * 2 * Math.PI
      pen.strokeStyle = color
      // The line reaches 45 to both sides of the radius of 225, so the ring spans 180 to 270 and
      // stays within the surface's half width of 280.
      pen.lineWidth = 90
      pen.beginPath()
      // Taking 0.015 off both ends leaves a gap of about 7 units between neighbours. A share has
      // to be above roughly half a percent, or its end would come before its start and the arc
      // would run nearly all the way round.
      pen.arc(element.width / 2, element.height / 2, 225, angle(from) + 0.015, angle(to) - 0.015)
      pen.stroke()
    })

// The number

/** Wheels of digits, which stop one after the other. */
function Odometer(props: { value: number; end: number }) {
  const size = 290
  const wide = 0.62 * size
  const signs = [...written(props.value)]
  // Centres the row, with the comma counted as half a wheel: six signs in "30,287" take the room
  // of 5.5.
  const left = (1080 - wide * (signs.length - 0.5)) / 2
  return signs.map((sign, i) => {
    // Signs behind the comma move half a wheel to the left, to close the room it doesn't use. This
    // reckons with exactly one comma, so with values from 1,000 to 999,999.
    const x = left + wide * (i - (i > signs.indexOf(",") ? 0.5 : 0))
    // The last of six signs stops after 1.8 seconds, just as Stripe is fully uncovered.
    const stops = 0.8 + i * 0.2
    // Two full rounds, then on to the digit itself: a 3 gives 24 digits, and the last is 23 % 10 =
    // 3. The comma isn't a number, which gives an empty list that its branch never uses.
    const digits = Array.from({ length: 21 + Number(sign) }, (_, digit) => digit % 10)
    // A wheel is one tall column of digits behind a window of one digit. It moves up by 1.2 font
    // heights for each line, 23 * 348 = 8,004 for a 3, so that factor has to agree with the line
    // height of the text.
    return sign === "," ? (
      <text id="comma" x={x} y={360} fontFamily="Figtree" fontSize={size} fontWeight={900} color={ink} end={props.end}>
        ,
      </text>
    ) : (
      <rect id={`wheel-${i}`} x={x} y={360} width={wide} height={size} end={props.end}>
        <rect id={`window-${i}`} clipPath width={wide} height={size} />
        <text
          id={`digits-${i}`}
          width={wide}
          textAlign="center"
          fontFamily="Figtree"
          fontSize={size}
          fontWeight={900}
          color={ink}
          end={props.end}
        >
          {digits.join("\n")}
          <keyframeTrack property="y">
            <keyframe time={0} value={0} easing="cubicBezier(0.2, 0.4, 0.1, 1)" />
            <keyframe time={stops} value={-(digits.length - 1) * size * 1.2} />
          </keyframeTrack>
        </text>
      </rect>
    )
  })
}

/** All parts of town side by side, as wide as their shares. */
function Stripe(props: { end: number }) {
  return (
    <rect y={960} width={1080} height={120} end={props.end}>
      <rect clipPath height={120} end={props.end}>
        <keyframeTrack property="width">
          <keyframe time={0} value={0} easing="easeInOut" />
          <keyframe time={1.8} value={1080} />
        </keyframeTrack>
      </rect>
      {towns.map(({ name, all, color }, i) => {
        // What all towns before this one had together, so each piece starts where the last one
        // ended.
        const before = sum(towns.slice(0, i).map(({ all }) => all))
        // Old Town begins at about 229, where Harbour ends, and is 264 wide. Together the pieces
        // fill the 1080.
        const [x, width] = [(before / total) * 1080, (all / total) * 1080]
        return <rect id={`stripe-${name}`} x={x} width={width} height={120} fill={color} end={props.end} />
      })}
    </rect>
  )
}

/** The music: a marimba and some wood, in eighth notes. */
function Pulse() {
  // Each sign is an eighth: an x sounds, a dot rests. Eight of them last two seconds.
  const voices = [
    { hits: "x..x..x.", src: "sfx/mallet-marimba.wav", volume: -3 },
    { hits: "..x...xx", src: "sfx/knock-wood.wav", volume: -7 },
    { hits: "x...x...", src: "sfx/cut_hit-sub.wav", volume: -9 },
  ]
  // 84 eighths of a quarter second fill the 21 seconds of the film, and each pattern starts over
  // when it ends. The ids are made from the sound's path, so two voices must not share one.
  return voices.flatMap(({ hits, src, volume }) =>
    Array.from({ length: 84 }, (_, eighth) =>
      hits[eighth % hits.length] === "x" ? (
        <audio id={`${src}-${eighth}`} src={src} start={eighth / 4} volume={volume} />
      ) : null,
    ),
  )
}
