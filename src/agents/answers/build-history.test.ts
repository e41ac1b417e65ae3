import { expect, test } from "vitest";
import {
  agentTextMessage,
  makeDocumentMessage,
  sendTextAndImagesMessage,
} from "../../conversations/messages/new-messages.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { buildHistory } from "./build-history.ts";

test("only the last pictures travel along, pages are numbered, and a lost picture is left out", async () => {
  const { files } = (await createTestPhone()).platform;
  const photo = `${files.temporaryDirectory}/1.jpg`;
  await files.write(photo, "photo");
  const messages = [
    sendTextAndImagesMessage("", [photo]),
    agentTextMessage("一个杯子。"),
    makeDocumentMessage(["第一行", "第二行"], photo),
    makeDocumentMessage([], photo),
    makeDocumentMessage(["末页"], photo),
    sendTextAndImagesMessage("", [`${files.temporaryDirectory}/lost.jpg`]),
    sendTextAndImagesMessage("这是什么？", [photo]),
  ];
  expect(await buildHistory(messages, 2, files)).toEqual([
    { role: "user", content: "描述一下这张图片" },
    { role: "assistant", content: "一个杯子。" },
    { role: "assistant", content: "这是第1页文档: 第一行\n第二行" },
    { role: "assistant", content: "这是第2页文档: 末页" },
    { role: "user", content: "描述一下这张图片" },
    {
      role: "user",
      content: [
        { type: "text", text: "这是什么？" },
        { type: "image_url", image_url: { url: `data:image/jpeg;base64,${btoa("photo")}` } },
      ],
    },
  ]);
});
