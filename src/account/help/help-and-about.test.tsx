import { beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { setTranslations } from "../../core/language/translations.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { NetworkErrorPage } from "../../ui/network/network-error-page.tsx";
import { networkErrorRoute } from "../../ui/network/network-error-route.ts";
import { showPages } from "../../ui/pages/test-pages.tsx";
import { aboutRoute } from "../about/about-route.ts";
import { AboutScreen } from "../about/about-screen.tsx";
import { aboutMenu, helpQuestions } from "../web/served-menu.ts";
import { HelpArticleScreen } from "./help-article-screen.tsx";
import { helpArticleRoute } from "./help-article-route.ts";
import { helpRoute } from "./help-route.ts";
import { HelpScreen } from "./help-screen.tsx";

type Phone = Awaited<ReturnType<typeof createTestPhone>>;
let phone: Phone;
const button = (name: string | RegExp) => page.getByRole("button", { name });
const heading = (name: string | RegExp) => page.getByRole("heading", { name });

beforeEach(async () => {
  phone = await createTestPhone();
  const text = await phone.platform.assets.text("assets/translations/zh.json");
  setTranslations(JSON.parse(text) as Record<string, unknown>);
});

async function openMenus(fetch = phone.platform.fetch) {
  const [questions, menu] = [helpQuestions(fetch), aboutMenu(fetch)];
  const shown = await showPages(
    {
      "/home": () => null,
      [helpRoute.name]: () => <HelpScreen questions={questions} />,
      [aboutRoute.name]: () => <AboutScreen menu={menu} />,
      [helpArticleRoute.name]: HelpArticleScreen,
      [networkErrorRoute.name]: NetworkErrorPage,
    },
    { phone },
  );
  return { ...shown, questions };
}

const playAnswer = (path: string, fault: object) =>
  phone.platform.fetch("/local/faults", { method: "POST", body: JSON.stringify({ path, ...fault }) });

test("each question has its answer, from the seventh on an empty one", async () => {
  const topMenuItems = Array.from({ length: 7 }, (_, index) => ({ title: `问题${index + 1}`, url: "" }));
  await playAnswer("/kestrova/qalist", { body: JSON.stringify({ data: { topMenuItems } }) });
  const { pages } = await openMenus();
  void pages.open(helpRoute);
  await button("问题6").click();
  await expect.element(page.getByRole("listitem").first()).toHaveTextContent(/^人行红绿灯/);
  pages.back();
  await button("问题7").click();
  await expect.element(heading("问题7")).toHaveFocus();
  expect(page.getByRole("listitem").elements()).toHaveLength(0);
});

test.each<[string, object, string]>([
  ["is refused", { status: 404 }, "请求失败: 404"],
  ["holds no list", { body: '{"data":{}}' }, "加载内容失败"],
  ["is the login page of a hotel", { body: "<h1>Please log in</h1>" }, "加载内容失败"],
])("when the list of questions %s, the person hears it and can try again", async (_, fault, message) => {
  const { pages } = await openMenus();
  await playAnswer("/kestrova/qalist", fault);
  void pages.open(helpRoute);
  await expect.element(heading(message)).toHaveFocus();
  await button("知道了").click();
  await expect.element(page.getByText(message)).toBeVisible();
  await button("重试").click();
  await expect.element(button("注销账号")).toBeVisible();
});

test("whoever reads an answer isn't called away when the known list can't be loaded anew", async () => {
  const refusal = Promise.withResolvers<Response>();
  let isKnown = false;
  const { pages, questions } = await openMenus((...request) =>
    isKnown ? refusal.promise : phone.platform.fetch(...request),
  );
  await questions.load();
  isKnown = true;
  void pages.open(helpRoute);
  await button(/^怎么导航/).click();
  await expect.element(heading(/^怎么导航/)).toBeVisible();
  refusal.resolve(new Response(null, { status: 500 }));
  await questions.load();
  // An error page would come a moment later.
  await new Promise((resolve) => setTimeout(resolve, 300));
  await expect.element(heading(/^怎么导航/)).toHaveFocus();
  pages.back();
  await expect.element(button(/^怎么导航/)).toHaveFocus();
});

test("the last menu is there at once, and without one there is still the version and the market", async () => {
  const { pages } = await openMenus();
  await playAnswer("/kestrova/aboutus", { body: '{"req":{"data":{}}}' });
  void pages.open(aboutRoute);
  await button("去应用市场评分").click();
  await expect.poll(() => phone.platform.system.lifecycleState).toBe("paused");
  phone.toForeground();
  await expect.element(page.getByText(/^当前版本，\S+\(\d+\)$/)).toBeInTheDocument();
  pages.back();
  void pages.open(aboutRoute);
  await expect.element(button("用户服务协议")).toBeVisible();
  pages.back();
  await playAnswer("/kestrova/aboutus", { delay: 5000 });
  void pages.open(aboutRoute);
  await expect.element(button("用户服务协议")).toBeVisible();
});
