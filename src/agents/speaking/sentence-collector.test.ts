import { expect, test } from "vitest";
import { SentenceCollector } from "./sentence-collector.ts";

const long = "字".repeat(120);

test.each<[name: string, text: string, sentences: string[]]>([
  ["a short beginning goes with what follows", "你好。前面是门，门开着！", ["你好。前面是门，", "门开着！"]],
  ["length cuts what has no end mark", long, [long.slice(0, 50), long.slice(0, 50), long.slice(0, 20)]],
  [
    "lines are sentences, a full stop and a semicolon are not",
    "第一样东西\n价格是3.5元; 便宜",
    ["第一样东西\n", "价格是3.5元; 便宜"],
  ],
])("%s, whole or in pieces", (_, text, expected) => {
  for (const pieces of [[text], text.match(/./gs)!, text.match(/.{1,7}/gs)!]) {
    const sentences: string[] = [];
    const collector = new SentenceCollector(5, 50, (sentence) => sentences.push(sentence));
    for (const piece of pieces) collector.appendAndExtractSentences(piece);
    collector.flushSentenceBuffer();
    collector.flushSentenceBuffer();
    expect(sentences).toEqual(expected);
  }
});
