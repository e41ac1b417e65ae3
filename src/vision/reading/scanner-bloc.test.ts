import { expect, test } from "vitest";
import { CommandResult } from "../../agents/commands/command-result.ts";
import type { Command } from "../../agents/commands/command.ts";
import { setTranslations } from "../../core/language/translations.ts";
import { ShownPart } from "../../core/shown.ts";
import { Listeners } from "../../platform/listeners.ts";
import { ScannerBloc, type ScannerServices } from "./scanner-bloc.ts";
import { documentScanner } from "./scanner-kind.ts";

/** The page of documents with a reader that does as it is told. */
function openPage() {
  setTranslations({ A00049: "文档内容", A00196: "已开始识别", A00197: "已停止识别" });
  const spoken: string[] = [];
  const sent: string[] = [];
  const shown = new ShownPart();
  const list = Promise.withResolvers<void>();
  const services = {
    assistant: {
      userAgent: { speakText: (text: string) => spoken.push(text) },
      dispatchToAgent: async ({ commandId }: Command) => {
        sent.push(commandId);
        if (commandId === "/Stop") bloc.onScanCompleted();
        return CommandResult.ok();
      },
    },
    reader: { id: "ReaderAgent", registerReaderListener: () => () => {} },
    camera: { isCameraReady: true, onChange: new Listeners<void>().add },
    events: { publishEvent: async () => {} },
  } as unknown as ScannerServices;
  const tab = { shown, attach: () => () => {}, lock: () => {}, unlock: () => {}, ready: () => {} };
  const pages = { open: async () => list.promise as Promise<never>, popToFirst: () => {} };
  const surroundings = { tab, pages, announcer: { announce: () => {} }, screenReader: { isOn: true } };
  const bloc = new ScannerBloc(documentScanner({ enable: () => {}, disable: () => {} }), services, surroundings);
  bloc.open();
  shown.set(true);
  return { bloc, shown, list, spoken, sent };
}

test.each([
  ["comes back to the page: the next sheet is looked for", true, "Scanning", ["/Doc"]],
  ["is led elsewhere: the scan ends", false, "Idle", ["/Doc", "/Stop"]],
] as const)("who leaves the text and %s", async (_, staysOnPage, type, commands) => {
  const { bloc, shown, list, sent } = openPage();
  bloc.add({ type: "Tapped" });
  const heard = bloc.showResultAndWait(["停水通知"], "/notice.jpg");
  shown.set(false); // covered by the text
  expect(bloc.state.type).toBe("Reading");
  shown.set(true);
  shown.set(staysOnPage);
  list.resolve();
  await heard;
  expect([bloc.state.type, sent]).toEqual([type, commands]);
  bloc.close();
});
