import type { HttpClient } from "../cloud/http-client.ts";
import { logOf } from "../print.ts";
import { printed } from "../printed-form.ts";
import type { AppEventBusService } from "./app-event-bus-service.ts";
import type { DomainEvent } from "./app-event.ts";
import { InTurn } from "../../platform/waiting/in-turn.ts";
import { pause } from "../../platform/waiting/pause.ts";

const log = logOf("DomainEventUploadService");

const pauseBetweenUploads = 1000;

/** Sends what the user did to the cloud service, one event after the other. One that can't be sent is dropped. */
export class DomainEventUploadService {
  private isStarted = false;
  private readonly uploads = new InTurn();

  constructor(
    private readonly bus: AppEventBusService,
    private readonly http: HttpClient,
  ) {}

  start() {
    if (this.isStarted) {
      log("已启动，跳过重复 start");
      return;
    }
    this.isStarted = true;
    this.bus.eventsOfType("domain", (event) => {
      void this.uploads.do(async () => {
        await this.upload(event).catch((error: unknown) => log(() => `上报失败 ${event.name}: ${printed(error)}`));
        await pause(pauseBetweenUploads);
      });
    });
    log("已启动 DomainEvent 订阅");
  }

  private async upload({ id, name, data, timestamp }: DomainEvent) {
    const body = { event_id: id, event_type: name, event_payload: JSON.stringify(data), created_at: timestamp };
    await this.http.post("v1/eventbus/events", body, { client: "shortTime" });
  }
}
