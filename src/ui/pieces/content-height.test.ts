import { expect, onTestFinished, test } from "vitest";
import "../theme.css";
import { computeContentHeight } from "./content-height.ts";

test("on a page of 430 × 932 a design unit is a pixel, also between the bars", () => {
  const content = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => content.remove());
  const heightWith = (hasExtraBar: boolean) => {
    content.style.height = computeContentHeight(hasExtraBar);
    return content.offsetHeight;
  };
  expect([heightWith(false), heightWith(true)]).toEqual([776, 408]);
});
