import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { SoundEffect, SoundEffects } from "../../platform/sound/sound-effects.ts";

const priorities = { low: 0, medium: 1, high: 2 };
export type SoundPriority = keyof typeof priorities;

type SoundDescription = { baseName: string; priority: SoundPriority; loops: boolean; fileType: "mp3" | "aac" };

const sounds = {
  loading: { baseName: "loading", priority: "medium", loops: true, fileType: "mp3" },
  micOn: { baseName: "voice-input-start", priority: "low", loops: false, fileType: "aac" },
  micOff: { baseName: "voice-input-end", priority: "low", loops: false, fileType: "aac" },
  shot: { baseName: "shot", priority: "medium", loops: false, fileType: "mp3" },
  bingo: { baseName: "bingo", priority: "medium", loops: false, fileType: "mp3" },
  redLight: { baseName: "red-light", priority: "high", loops: true, fileType: "mp3" },
  greenLight: { baseName: "green-light", priority: "high", loops: true, fileType: "mp3" },
  elevator: { baseName: "elevator", priority: "medium", loops: true, fileType: "aac" },
} satisfies Record<string, SoundDescription>;

export type SoundEvent = keyof typeof sounds;
export const soundEvents = Object.keys(sounds) as SoundEvent[];

type SoundRequest = { readonly id: string; readonly event: SoundEvent };

const rankOf = ({ event }: SoundRequest) => priorities[sounds[event].priority];

/** Plays the app's sound effects, one at a time. A looping one plays until it is stopped or something more urgent comes. */
export class SoundPlayer {
  private current?: { readonly request: SoundRequest; readonly effect: SoundEffect } | undefined;
  private pending: SoundRequest[] = [];

  constructor(private readonly effects: SoundEffects) {}

  /** Answers the id that stops it. Behind a sound that is at least as urgent it waits. */
  playSound(event: SoundEvent): string {
    const request = { id: crypto.randomUUID(), event };
    if (this.current && rankOf(this.current.request) >= rankOf(request)) this.pending.push(request);
    else {
      if (this.current) {
        this.silence();
        this.pending = this.pending.filter((other) => rankOf(other) > rankOf(request));
      }
      this.play(request);
    }
    return request.id;
  }

  /** Whether there was such a sound, playing or waiting. */
  stopSound(id: string): boolean {
    if (this.current?.request.id === id) {
      this.silence();
      this.playNext();
      return true;
    }
    const others = this.pending.filter((request) => request.id !== id);
    const isFound = others.length < this.pending.length;
    this.pending = others;
    return isFound;
  }

  private play(request: SoundRequest) {
    const playing = { request, effect: this.effects.create() };
    this.current = playing;
    const isCurrent = () => this.current === playing;
    const end = () => {
      if (!isCurrent()) return;
      this.silence();
      this.playNext();
    };
    const start = async () => {
      const { effect } = playing;
      const { baseName, fileType, loops } = sounds[request.event];
      effect.onCompleted(end);
      await effect.setLooping(loops);
      if (!isCurrent()) return;
      await effect.play(`sounds/${baseName}.${fileType}`);
      if (!isCurrent()) await release(effect); // stopped while it began
    };
    start().catch((error: unknown) => {
      print(() => `播放音效失败: ${printed(error)}`);
      end();
    });
  }

  private playNext() {
    const next = this.pending.reduce<SoundRequest | undefined>(
      (best, request) => (best && rankOf(best) >= rankOf(request) ? best : request),
      undefined,
    );
    if (!next) return;
    this.pending = this.pending.filter((request) => request !== next);
    this.play(next);
  }

  private silence() {
    const stopped = this.current;
    this.current = undefined;
    if (stopped) release(stopped.effect).catch((error: unknown) => print(() => `停止音效失败: ${printed(error)}`));
  }
}

async function release(effect: SoundEffect) {
  await effect.stop();
  await effect.release();
}
