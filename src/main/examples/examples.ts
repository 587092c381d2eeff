import { join } from "node:path"

// Finished films that a new user can open and take apart. Each is one source file, and plays with nothing added to it.

export interface Example {
  /** The path of its source in the examples' folder, without `.tsx`. */
  slug: string
  title: string
  blurb: string
  aspect: "16:9" | "9:16" | "1:1"
  /** How long it is. */
  seconds: number
  /** Files of the `assets` folder beside the source that it plays. */
  assets?: readonly string[]
  /** Its picture, beside the source. */
  poster: string
}

export const EXAMPLES: readonly Example[] = [
  {
    slug: "showcase/aurora-launch",
    title: "Product launch",
    blurb: "A 3D chrome product and title, lit by sweeping studio lights and cut to the beat.",
    aspect: "16:9",
    seconds: 20,
    poster: "posters/aurora-launch.jpg",
  },
  {
    slug: "showcase/make-it-loud",
    title: "Kinetic type short",
    blurb: "Words that slam, stretch, scroll and slice on every beat, made for Reels and Shorts.",
    aspect: "9:16",
    seconds: 15,
    poster: "posters/make-it-loud.jpg",
  },
  {
    slug: "showcase/city-in-motion",
    title: "Data story",
    blurb: "A living map, a line chart that draws itself, a bar race, a donut and one big number.",
    aspect: "1:1",
    seconds: 21,
    poster: "posters/city-in-motion.jpg",
  },
  {
    slug: "showcase/afterglow-loop",
    title: "Music visualizer loop",
    blurb: "A neon shader tunnel and a drum track that pulse together, looping every eight bars.",
    aspect: "1:1",
    seconds: 16,
    poster: "posters/afterglow-loop.jpg",
  },
  {
    slug: "showcase/lumen-reveal",
    title: "Particle logo reveal",
    blurb: "Thousands of sparks spiral into a logo, burst on the hit and hand over to vector art.",
    aspect: "16:9",
    seconds: 12,
    assets: ["lumen-mark.json"],
    poster: "posters/lumen-reveal.jpg",
  },
]

/** The folder of an example's source, with its assets and its poster. */
export const exampleHome = (docsDir: string, { slug }: Example): string => join(docsDir, "examples", slug, "..")

/** The cards that the projects page shows. */
export const exampleCards = (docsDir: string) =>
  EXAMPLES.map((example) => {
    const { slug, title, blurb, aspect, seconds, poster } = example
    return {
      slug,
      title,
      blurb,
      aspect,
      seconds,
      poster: { path: join(exampleHome(docsDir, example), poster), stamp: "" },
    }
  })
