import type { Tab } from "../../../ui/tabs/tab-page.ts";

const pageName = "image_recognition_screen";

/** Keeps the user on the page until the first word of the answer. */
export class AnswerWait {
  isOn = false;
  /** The answer is there, and a link that has waited for it leads the user away at this moment. */
  isGivingWay = false;

  constructor(private readonly tab: Tab) {}

  begin() {
    this.isOn = true;
    this.tab.lock(pageName);
  }

  end() {
    if (!this.isOn) return;
    this.isOn = false;
    this.tab.unlock(pageName);
  }

  endWithAnswer() {
    this.isGivingWay = true;
    this.end();
    this.isGivingWay = false;
  }
}
