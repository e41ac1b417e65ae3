/**
 * Makes the sounds in `assets/sounds/`. Needs ffmpeg. Run: npx tsx scripts/assets/make-sounds.ts
 *
 * They must be told apart in traffic and on a phone's small speaker: each has its own rhythm and its own way up or
 * down, its energy lies between 700 and 3000 Hz, and all are equally loud. Loops end in a rest, so that a player which
 * adds some silence between two rounds does not break the rhythm audibly.
 */
import { execFileSync } from "node:child_process";
import { join } from "node:path";

const rate = 48_000;
const sounds = join(import.meta.dirname, "../../assets/sounds");

interface Voice {
  /** Frequency, as a multiple of the note's, and strength. */
  readonly partials: readonly (readonly [number, number])[];
  /** Seconds until full strength. */
  readonly attack: number;
  /** How fast it dies away: 0 holds until the end of the note. */
  readonly decay: number;
}

const bell: Voice = {
  partials: [
    [1, 1],
    [2, 0.25],
  ],
  attack: 0.004,
  decay: 2.5,
};
const horn: Voice = {
  partials: [
    [1, 1],
    [2, 0.6],
    [3, 0.35],
  ],
  attack: 0.008,
  decay: 0.5,
};
const chirp: Voice = { partials: [[1, 1]], attack: 0.004, decay: 0 };
const swell: Voice = {
  partials: [
    [1, 1],
    [1.006, 0.8],
    [2, 0.2],
  ],
  attack: 0.25,
  decay: 0,
};
const wood: Voice = {
  partials: [
    [1, 1],
    [1.52, 0.5],
  ],
  attack: 0.002,
  decay: 4,
};
/** Sixty tones without a common measure are a noise that keeps to its band. */
const clatter: Voice = {
  partials: Array.from({ length: 60 }, (_, i) => [0.8 + 2 * ((i * 0.618034) % 1), 1] as const),
  attack: 0.002,
  decay: 3,
};

interface Note {
  readonly voice: Voice;
  readonly at: number;
  readonly length: number;
  readonly from: number;
  /** The frequency at its end, when it glides. */
  readonly to?: number;
}

const every = (seconds: number, times: number, notes: readonly Note[]): Note[] =>
  Array.from({ length: times }, (_, i) => notes.map((note) => ({ ...note, at: note.at + i * seconds }))).flat();

const scores: Record<string, { length: number; notes: readonly Note[] }> = {
  // Up: speak now. Down: heard.
  "voice-input-start.aac": {
    length: 0.22,
    notes: [
      { voice: bell, at: 0, length: 0.08, from: 988 },
      { voice: bell, at: 0.08, length: 0.13, from: 1480 },
    ],
  },
  "voice-input-end.aac": {
    length: 0.22,
    notes: [
      { voice: bell, at: 0, length: 0.08, from: 1319 },
      { voice: bell, at: 0.08, length: 0.13, from: 880 },
    ],
  },
  // Sharp beginnings stand a hundredth of a second in: the coder smears them forwards, and a cut smear clicks.
  "shot.mp3": {
    length: 0.21,
    notes: [
      { voice: clatter, at: 0.01, length: 0.06, from: 1050 },
      { voice: clatter, at: 0.105, length: 0.1, from: 900 },
    ],
  },
  "bingo.mp3": {
    length: 0.65,
    notes: [1047, 1319, 1568, 2093].map((from, i) => ({
      voice: bell,
      at: i * 0.08,
      length: i === 3 ? 0.4 : 0.1,
      from,
    })),
  },
  "loading.mp3": {
    length: 2.4,
    notes: every(1.2, 2, [
      { voice: wood, at: 0.01, length: 0.1, from: 1175 },
      { voice: wood, at: 0.16, length: 0.1, from: 1175 },
      { voice: wood, at: 0.31, length: 0.1, from: 1568 },
    ]),
  },
  "elevator.aac": {
    length: 3.98, // AAC adds up to two frames of silence: 4.01 s
    notes: every(2, 2, [
      { voice: swell, at: 0, length: 0.8, from: 880 },
      { voice: swell, at: 0.8, length: 0.8, from: 1175 },
    ]),
  },
  // In step with the vibration: a heavy impact every 800 ms for red and every 300 ms for green.
  "red-light.mp3": { length: 3.2, notes: every(0.8, 4, [{ voice: horn, at: 0, length: 0.28, from: 880, to: 780 }]) },
  "green-light.mp3": {
    length: 2.4,
    notes: every(0.15, 16, [{ voice: chirp, at: 0, length: 0.07, from: 1900, to: 2500 }]),
  },
};

function render(length: number, notes: readonly Note[]): Float32Array {
  const samples = new Float32Array(Math.round(length * rate));
  for (const { voice, at, length: duration, from, to = from } of notes) {
    const start = Math.round(at * rate);
    const release = Math.min(duration / 2, Math.max(0.015, voice.attack));
    for (let i = 0; i < duration * rate; i++) {
      const time = i / rate;
      const cycles = from * time + ((to - from) * time * time) / (2 * duration);
      const edge = Math.min(1, time / voice.attack, (duration - time) / release);
      const strength = Math.sin((edge * Math.PI) / 2) ** 2 * Math.exp((-voice.decay * time) / duration);
      voice.partials.forEach(([multiple, share], index) => {
        const phase = index * index * 0.31; // scattered, so that the crests don't pile up
        samples[start + i]! += strength * share * Math.sin(2 * Math.PI * (cycles * multiple + phase));
      });
    }
  }
  return samples;
}

/** The loudest fifth of a second, weighted as ITU-R BS.1770 weights the ear's sharper hearing of high tones. */
function loudness(samples: Float32Array): number {
  const window = 0.2 * rate;
  const energy = [0];
  let [x1, x2, y1, y2] = [0, 0, 0, 0];
  for (const x of samples) {
    const y = 1.53512486 * x - 2.69169619 * x1 + 1.19839281 * x2 + 1.69065929 * y1 - 0.73248077 * y2;
    [x1, x2, y1, y2] = [x, x1, y, y1];
    energy.push(energy.at(-1)! + y * y);
  }
  const loudest = energy.reduce((most, sum, i) => Math.max(most, sum - energy[Math.max(0, i - window)]!), 0);
  return Math.sqrt(loudest / window);
}

/** Bends what is louder than 0.7 so that it stays below 0.9. */
function limit(sample: number): number {
  const excess = Math.abs(sample) - 0.7;
  return excess <= 0 ? sample : Math.sign(sample) * (0.7 + 0.2 * Math.tanh(excess / 0.2));
}

for (const [file, { length, notes }] of Object.entries(scores)) {
  const samples = render(length, notes);
  const gain = 0.2 / loudness(samples);
  const pcm = samples.map((sample) => limit(sample * gain));
  const input = ["-f", "f32le", "-ar", String(rate), "-ac", "1", "-i", "-"];
  const coding = file.endsWith(".aac") ? ["-c:a", "aac", "-f", "adts"] : ["-c:a", "libmp3lame", "-id3v2_version", "0"];
  execFileSync("ffmpeg", ["-v", "error", "-y", ...input, "-b:a", "64k", ...coding, join(sounds, file)], {
    input: new Uint8Array(pcm.buffer),
  });
}
