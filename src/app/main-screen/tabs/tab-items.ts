import { translateKey, type TextKey } from "../../../core/language/translations.ts";

export type TabId = "recognition" | "chat" | "navigation" | "settings";

export type TabItem = {
  readonly tab: TabId;
  /** The key of its text. */
  readonly label: TextKey;
  readonly icon: string;
  readonly selectedIcon: string;
};

/** The tabs in the order in which they stand in the bar. */
export const tabItems: readonly TabItem[] = [
  tabItem("recognition", "A00016"),
  tabItem("navigation", "A00210"),
  tabItem("chat", "A00017"),
  tabItem("settings", "A00018"),
];

function tabItem(tab: TabId, label: TextKey): TabItem {
  const icon = `assets/image/${tab}`;
  return { tab, label, icon: `${icon}.png`, selectedIcon: `${icon}_selected.png` };
}

export const isTabId = (segment: string): segment is TabId => tabItems.some(({ tab }) => tab === segment);

export const nameOfTab = (tab: TabId) => translateKey(tabItems.find((item) => item.tab === tab)!.label);

export const printTabId = (tab: TabId) => `TabId.${tab}`;
