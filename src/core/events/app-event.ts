export type EventCategory = "domain" | "technical";
export type EventData = Readonly<Record<string, unknown>>;

abstract class AppEventRecord {
  readonly id: string = crypto.randomUUID();
  readonly timestamp = Date.now();
  abstract readonly category: EventCategory;

  constructor(
    readonly name: string,
    readonly data: EventData = {},
  ) {}

  toString() {
    const kind = this.category === "domain" ? "DomainEvent" : "TechnicalEvent";
    return `${kind}{id: ${this.id}, type: ${this.name}, timestamp: ${this.timestamp}}`;
  }

  equals(other: AppEvent) {
    return other.category === this.category && other.id === this.id;
  }
}

/** What the user did or started; uploaded to the cloud service. */
export class DomainEvent extends AppEventRecord {
  readonly category = "domain";
}

/** A condition of the device or the app. */
export class TechnicalEvent extends AppEventRecord {
  readonly category = "technical";
}

export type AppEvent = DomainEvent | TechnicalEvent;
