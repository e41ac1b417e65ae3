import { afterEach, expect, test, vi } from "vitest";
import { setPrintHook } from "../print.ts";
import { AppEventBusService } from "./app-event-bus-service.ts";
import { DomainEvent, TechnicalEvent } from "./app-event.ts";
import { DomainEventUploadService } from "./domain-event-upload-service.ts";

afterEach(() => {
  vi.useRealTimers();
  setPrintHook(undefined);
});

test("domain events go up one a second, in order, and one that can't is dropped", async () => {
  vi.useFakeTimers();
  const log: string[] = [];
  setPrintHook((line) => log.push(line));
  const sent: { event_type: string; event_payload: string }[] = [];
  const bus = new AppEventBusService();
  bus.initialise();
  const post = async (_: string, body: object) => void sent.push(body as (typeof sent)[number]);
  const service = new DomainEventUploadService(bus, { post } as never);
  service.start();
  service.start();
  const cyclic: Record<string, unknown> = {};
  cyclic["itself"] = cyclic;
  await bus.publishEvent(new DomainEvent("first", { count: 1 }));
  await bus.publishEvent(new DomainEvent("cyclic", cyclic));
  await bus.publishEvent(new TechnicalEvent("technical"));
  await bus.publishEvent(new DomainEvent("last"));
  await vi.advanceTimersByTimeAsync(900);
  expect(sent).toMatchObject([{ event_type: "first", event_payload: '{"count":1}' }]);
  await vi.advanceTimersByTimeAsync(2000);
  expect(sent.map((event) => event.event_type)).toEqual(["first", "last"]);
  expect(log.join("\n")).toContain("DomainEventUploadService: 上报失败 cyclic: ");
});
