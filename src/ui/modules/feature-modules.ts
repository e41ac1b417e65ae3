import type { PreferenceStore } from "../../core/storage/preference-store.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { FeatureModule, FeatureParts, FeatureSurroundings } from "./feature-module.ts";

/** Between two tries to open what nobody comes to, in milliseconds. */
const wakePause = 10_000;

/** The app's features. Each opens once, when it is first wanted; one that couldn't be loaded is tried again. */
export class FeatureModules {
  private readonly opened = new Map<FeatureModule, FeatureParts>();
  private readonly opening = new Map<FeatureModule, Promise<FeatureParts>>();

  constructor(
    readonly all: readonly FeatureModule[],
    private readonly surroundings: FeatureSurroundings,
  ) {}

  /** What is there already. */
  partsOf(module: FeatureModule) {
    return this.opened.get(module);
  }

  open(module: FeatureModule): Promise<FeatureParts> {
    const running = this.opening.get(module) ?? this.load(module);
    this.opening.set(module, running);
    return running;
  }

  private async load(module: FeatureModule) {
    try {
      const { open } = await module.load();
      const parts = await open(this.surroundings);
      this.opened.set(module, parts);
      return parts;
    } catch (error) {
      print(() => `FeatureModules: ${module.name}: ${printed(error)}`);
      this.opening.delete(module);
      throw error;
    }
  }

  /** Fetches the scripts of the feature that the main screen begins with. */
  async loadFirst() {
    await this.all[0]?.load().catch(() => {});
  }

  /** Opens the features that have something to do before anybody comes to them. */
  async wake(preferences: Pick<PreferenceStore, "has">) {
    for (const module of this.all) {
      const isNeeded = module.wakeKey && (await preferences.has(module.wakeKey).catch(() => false));
      if (isNeeded) await this.open(module).catch(() => this.openSoon(module));
    }
  }

  /** Nobody would notice that it isn't there: a reminder would be silent until the next start. */
  private openSoon(module: FeatureModule) {
    setTimeout(() => void this.open(module).catch(() => this.openSoon(module)), wakePause);
  }

  /** Fetches the scripts of all features, one after another: their pages then open at once, and without a network. */
  async loadAhead() {
    for (const module of this.all) {
      await module
        .load()
        .then((scripts) => scripts.loadAhead?.())
        .catch(() => {});
    }
  }

  /** Opens the feature that brings an agent. False when there is none. */
  async openForAgent(agentId: string) {
    const module = this.all.find(({ agents }) => agents?.includes(agentId));
    if (!module) return false;
    await this.open(module);
    return true;
  }
}
