import { afterAll, beforeAll, expect, test } from "vitest";
import { startCloud } from "../test-cloud.ts";

let cloud: Awaited<ReturnType<typeof startCloud>>;
beforeAll(async () => void (cloud = await startCloud()));
afterAll(() => cloud.close());

test("a place's tips name its entrances and car parks as people know them", async () => {
  const phone = cloud.phone("tips");
  const ask = async (query: Record<string, string>) => {
    const response = await phone.call(`/api/v1/navigation/search/inputtips?${new URLSearchParams(query)}`);
    return { status: response.status, ...((await response.json()) as { data: { tips: Record<string, string>[] } }) };
  };
  expect((await ask({ keywords: "云渡广场", datatype: "poi" })).status).toBe(401);
  await phone.logIn();

  const { tips } = (await ask({ keywords: "云渡广场", datatype: "poi", location: "120.123500,31.196900" })).data;
  const names = tips.map(({ name }) => name);
  expect(names.slice(0, 6)).toEqual([
    "云渡广场",
    "云渡广场(南门)",
    "云渡广场(东门)",
    "云渡广场(北门)",
    "云渡广场(西门)",
    "云渡广场-地下停车场入口",
  ]);
  expect(tips[1]).toMatchObject({ address: "晚枫街173号", location: /^120\.1\d{5},31\.1\d{5}$/ });
  expect(new Set(tips.map(({ id }) => id)).size).toBe(tips.length);

  expect((await ask({ keywords: "没有这种地方啊", datatype: "poi" })).data.tips).toEqual([]);
  expect((await ask({ keywords: "云渡广场", datatype: "poi", location: "here" })).status).toBe(400);
});
