const roles: Readonly<Record<string, string>> = {
  H1: "标题",
  H2: "标题",
  A: "链接",
  BUTTON: "按钮",
  INPUT: "输入框",
  radio: "单选",
  checkbox: "复选",
  range: "滑块",
};

/** Roughly what a screen reader would say on this page: where it lands, and what is announced. */
export class ScreenReaderWords {
  readonly said: { text: string }[] = [];

  constructor(private readonly onSaid: () => void) {}

  start() {
    document.addEventListener("focusin", ({ target }) => this.say(nameOf(target as HTMLElement)));
    new MutationObserver((changes) => {
      for (const { target, addedNodes } of changes) {
        const isLive = (target as Element).closest?.("[aria-live=assertive], [aria-live=polite], [role=alert]");
        if (isLive) for (const node of addedNodes) this.say(node.textContent ?? "");
      }
    }).observe(document.body, { childList: true, subtree: true });
    new MutationObserver(([change]) => {
      const slider = change!.target as HTMLElement;
      if (slider === document.activeElement) this.say(slider.getAttribute("aria-valuetext") ?? "");
    }).observe(document.body, { attributeFilter: ["aria-valuetext"], subtree: true });
  }

  private say(text: string) {
    if (text.trim() === "") return;
    this.said.push({ text: text.trim() });
    this.onSaid();
  }
}

function nameOf(element: HTMLElement) {
  const { labels } = element as HTMLInputElement;
  const shown = element.matches("input, textarea") ? (element as HTMLInputElement).placeholder : element.innerText;
  const name = element.getAttribute("aria-label") || labels?.[0]?.textContent || shown || "";
  const kind = element.getAttribute("role") ?? element.getAttribute("type") ?? "";
  const role = roles[kind] ?? roles[element.tagName];
  return [name, element.getAttribute("aria-valuetext"), role].filter(Boolean).join("，");
}
