import { Listeners } from "../../platform/listeners.ts";
import { print } from "../print.ts";
import { printed } from "../printed-form.ts";
import type { AppEvent, DomainEvent, EventCategory, TechnicalEvent } from "./app-event.ts";

/** Compared by name only. */
export type TechnicalEventListener = {
  readonly name: string;
  handle(event: TechnicalEvent): void | Promise<void>;
};

const categoryNames: Record<EventCategory, string> = { technical: "技术事件", domain: "领域事件" };

/** Carries events between parts of the app that do not call each other. */
export class AppEventBusService {
  private isInitialized = false;
  private technicalListeners = new Map<string, TechnicalEventListener[]>();
  private streams = {
    all: new Listeners<AppEvent>(),
    domain: new Listeners<DomainEvent>(),
    technical: new Listeners<TechnicalEvent>(),
  };

  initialise() {
    if (this.isInitialized) return;
    this.isInitialized = true;
    print("AppEventBusService: 事件总线已初始化");
  }

  /** Ends when every listener has finished. Never fails because of one. */
  async publishEvent(event: AppEvent) {
    if (!this.isInitialized) {
      print(() => `AppEventBusService: 事件总线未初始化，忽略事件 ${event.name}`);
      return;
    }
    print(
      () =>
        `AppEventBusService: 发布${event.category}事件 ${event.name} from ${printed(event.data.source ?? "unknown")}`,
    );
    // Streams hear of an event after the publisher has gone on.
    queueMicrotask(() => {
      this.streams.all.tell(event);
      if (event.category === "technical") this.streams.technical.tell(event);
      else this.streams.domain.tell(event);
    });
    await this.dispatch(event, event.category === "technical" ? (this.technicalListeners.get(event.name) ?? []) : []);
  }

  registerTechEventListener(names: readonly string[], listener: TechnicalEventListener) {
    for (const name of names) {
      this.technicalListeners.set(name, [...(this.technicalListeners.get(name) ?? []), listener]);
    }
    print(() => `AppEventBusService: 注册技术事件监听器 ${listener.name} 到事件类型: ${printed(names)}`);
  }

  unregisterTechEventListener(listenerName: string) {
    for (const [name, listeners] of this.technicalListeners) {
      this.technicalListeners.set(
        name,
        listeners.filter((listener) => listener.name !== listenerName),
      );
    }
    print(() => `AppEventBusService: 注销技术事件监听器 ${listenerName}`);
  }

  /** Hears all events of one category, as a stream. */
  eventsOfType(category: "domain", listener: (event: DomainEvent) => void): () => void;
  eventsOfType(category: "technical", listener: (event: TechnicalEvent) => void): () => void;
  eventsOfType(category: EventCategory, listener: (event: never) => void) {
    return category === "domain"
      ? this.streams.domain.add(listener as (event: DomainEvent) => void)
      : this.streams.technical.add(listener as (event: TechnicalEvent) => void);
  }

  allEvents(listener: (event: AppEvent) => void) {
    return this.streams.all.add(listener);
  }

  private async dispatch(event: AppEvent, listeners: readonly TechnicalEventListener[]) {
    const category = categoryNames[event.category];
    if (listeners.length === 0) {
      print(() => `AppEventBusService: 没有监听器关注${category} ${event.name}`);
      return;
    }
    print(() => `AppEventBusService: 分发${category}给 ${listeners.length} 个监听器`);
    await Promise.all(
      listeners.map(async (listener) => {
        try {
          await listener.handle(event as TechnicalEvent);
        } catch (error) {
          print(() => `AppEventBusService: ${category}监听器 ${listener.name} 处理事件失败: ${printed(error)}`);
        }
      }),
    );
  }
}
