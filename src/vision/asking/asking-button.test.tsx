import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import type { AskingBloc } from "./asking-bloc.ts";
import { AskingButton } from "./asking-button.tsx";

test("a picture that goes while it is held takes the question along", async () => {
  const events: object[] = [];
  const bloc = { add: (event: object) => events.push(event) } as unknown as AskingBloc;
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  root.render(<AskingButton ref={null} bloc={bloc} label="提问" holdDelay={100} />);
  const button = page.getByRole("button", { name: "提问" });
  await expect.element(button).toBeVisible();
  button.element().dispatchEvent(new KeyboardEvent("keydown", { key: " ", bubbles: true }));
  await expect.poll(() => events).toEqual([{ type: "LongPressStarted" }]);
  root.unmount();
  await expect.poll(() => events.slice(1)).toEqual([{ type: "LongPressEnded", isCancelled: true }]);
});
