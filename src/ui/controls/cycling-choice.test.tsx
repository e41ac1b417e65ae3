import { useState } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { CyclingChoice } from "./cycling-choice.tsx";

function Floors({ options, onPress }: { options: string[]; onPress?: () => void }) {
  const [index, setIndex] = useState(0);
  return (
    <CyclingChoice label="楼层" options={options} selectedIndex={index} onSelect={setIndex} onPress={onPress}>
      <p>{options[index]}</p>
    </CyclingChoice>
  );
}

test("one node goes through the choices and round, and a tap only opens the list", async () => {
  const onPress = vi.fn();
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  root.render(<Floors options={["一楼", "二楼", "三楼"]} onPress={onPress} />);
  const choice = page.getByRole("slider", { name: "楼层" });
  await choice.click();
  expect(onPress).toHaveBeenCalledOnce();
  const { x, y } = choice.element().getBoundingClientRect();
  const finger = { pointerType: "touch", bubbles: true, clientX: x + 5, clientY: y + 5 };
  choice.element().dispatchEvent(new PointerEvent("pointerup", finger)); // no click follows
  expect(onPress).toHaveBeenCalledTimes(2);
  await expect.element(choice).toHaveAttribute("aria-valuetext", "一楼");
  choice.element().focus();
  for (const floor of ["三楼", "二楼", "一楼", "三楼"]) {
    await userEvent.keyboard("{ArrowDown}");
    await expect.element(choice).toHaveAttribute("aria-valuetext", floor);
  }
  await userEvent.keyboard("{ArrowUp}");
  await expect.element(choice).toHaveAttribute("aria-valuetext", "一楼");

  root.render(<Floors options={["一楼"]} />);
  await userEvent.keyboard("{ArrowUp}{ArrowDown}");
  await expect.element(choice).toHaveAttribute("aria-valuetext", "一楼");
  root.unmount();
});
