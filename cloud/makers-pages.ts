import { readFile } from "node:fs/promises";
import { Hono } from "hono";
import { html } from "hono/html";
import { z } from "zod";
import { type Section, agreements } from "./account/agreement-texts.ts";
import type { CloudEnv } from "./cloud-env.ts";

const asset = (path: string) => new URL(`../assets/${path}`, import.meta.url);

/** The app answers these itself, by their order: the pages behind the links say the same. */
const questions = [
  { title: "第一次使用，怎么开始", answer: "A00093" },
  { title: "怎么导航去一个地方", answer: "A00095" },
  { title: "怎么和助手对话", answer: "A00097" },
  { title: "怎么用音量键和摇一摇", answer: "A00099" },
  { title: "怎么用楼层检测", answer: "A00252" },
  { title: "怎么识别人行红绿灯", answer: "A00253" },
];

const introduction = {
  title: "认识 Kestrova",
  sections: [
    {
      heading: "它能做什么",
      text: "Kestrova 是为看不见的人做的手机应用。它告诉您眼前有什么，为您朗读文字，带您步行或坐公交地铁，也回答您的提问。",
    },
    { heading: "这个页面", text: "您看到的是试用服务的页面，只用来试用和测试。" },
  ],
};

const page = (title: string, sections: readonly Section[]) =>
  html`<!doctype html>
    <html lang="zh-CN">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>${title}</title>
        <style>
          body {
            margin: 0 auto;
            max-width: 40em;
            padding: 1.25rem;
            background: #000;
            color: #fff;
            font:
              1.25rem/1.7 system-ui,
              sans-serif;
          }
          h1 {
            font-size: 1.6em;
          }
          h2 {
            font-size: 1.2em;
          }
        </style>
      </head>
      <body>
        <main>
          <h1>${title}</h1>
          ${sections.map(
            ({ heading, text }) =>
              html`${heading && html`<h2>${heading}</h2>`}${text.split("\n").map((line) => html`<p>${line}</p>`)}`,
          )}
        </main>
      </body>
    </html>`;

export const makersPages = () =>
  new Hono<CloudEnv>()
    .get("/agreement/:id", (c, next) => {
      const agreement = agreements.find(({ id }) => id === c.req.param("id"));
      return agreement ? c.html(page(agreement.title, agreement.sections)) : next();
    })
    .get("/kfid/:id", (c) => c.html(page("联系客服", [{ heading: "", text: "这是试用服务，没有真的客服。" }])))
    .get("/introduction", (c) => c.html(page(introduction.title, introduction.sections)))
    .get("/question/:number", async (c, next) => {
      const question = questions[Number(c.req.param("number")) - 1];
      if (!question) return next();
      const texts = z
        .record(z.string(), z.unknown())
        .parse(JSON.parse(await readFile(asset("translations/zh.json"), "utf8")));
      return c.html(page(question.title, [{ heading: "", text: String(texts[question.answer]) }]));
    })
    .get("/aboutus", (c) => {
      const topMenuItems = [
        { title: introduction.title, url: new URL("/kestrova/introduction", c.req.url).href },
        ...agreements.map(({ id, title }) => ({ title, url: new URL(`/kestrova/agreement/${id}`, c.req.url).href })),
      ];
      return c.json({ req: { data: { topMenuItems } } });
    })
    .get("/qalist", (c) => {
      const topMenuItems = questions.map(({ title }, index) => ({
        title,
        url: new URL(`/kestrova/question/${index + 1}`, c.req.url).href,
      }));
      return c.json({ data: { topMenuItems } });
    })
    .get("/image/customcontact-work-weixin-qr", async (c) =>
      c.body(new Uint8Array(await readFile(asset("image/customcontact-work-weixin-qr.png"))), 200, {
        "Content-Type": "image/png",
      }),
    );
