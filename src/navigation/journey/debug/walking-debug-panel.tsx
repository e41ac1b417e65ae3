import { useState, useSyncExternalStore } from "react";
import { Button, Tab, TabList, TabPanel, Tabs } from "react-aria-components";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import { useBloc } from "../../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../../ui/pages/page-context.ts";
import { showSnackBar } from "../../../ui/pieces/snack-bar.ts";
import type { NavigationEngine } from "../../guidance/engine/navigation-engine.ts";
import type { JourneyBloc } from "../journey-bloc.ts";
import { currentMark, formatDebugTime, type DebugSection } from "./debug-text.ts";
import { engineCopy, engineSections } from "./engine-tab.ts";
import { journeyCopy, journeySections } from "./journey-tab.ts";
import { plannerCopy, plannerSections } from "./planner-tab.ts";
import { currentLink, linkBearing, routeCopy, routeSections } from "./route-tab.ts";
import styles from "./walking-debug-panel.module.css";
import { WalkingDebugRecord } from "./walking-debug-record.ts";

type DebugTab = {
  readonly name: string;
  readonly show: (record: WalkingDebugRecord) => readonly DebugSection[];
  readonly copy: (record: WalkingDebugRecord) => readonly string[];
  /** How many entries a copy holds, where that matters. */
  readonly count?: (record: WalkingDebugRecord) => number;
};

const tabs: readonly DebugTab[] = [
  { name: "路线", show: ({ snapshot }) => routeSections(snapshot), copy: ({ snapshot }) => routeCopy(snapshot) },
  { name: "Engine", show: ({ inputs }) => engineSections(inputs), copy: ({ inputs }) => engineCopy(inputs) },
  {
    name: "Planner",
    show: plannerSections,
    copy: plannerCopy,
    count: ({ plannerEventHistory }) => plannerEventHistory.length,
  },
  {
    name: "JourneyBloc",
    show: journeySections,
    copy: journeyCopy,
    count: ({ panelTextHistory }) => panelTextHistory.length,
  },
];

/** For developers: the way, what came in, what was decided and what was shown. It only reads. */
export function WalkingDebugPanel({ engine, bloc }: { engine: NavigationEngine; bloc: JourneyBloc }) {
  const { platform, announcer } = useUi();
  const record = useBloc(() => new WalkingDebugRecord(engine, bloc));
  useSyncExternalStore(record.subscribe, () => record.version);
  const [index, setIndex] = useState(0);
  const tab = tabs[index]!;
  const count = tab.count?.(record);

  const copyCurrentTab = async () => {
    const title = `# WalkingDebugPanel — tab=${index}  ${formatDebugTime(new Date())}`;
    try {
      await platform.links.copyText([title, ...tab.copy(record)].join("\n"));
      showSnackBar(announcer, "已复制", { duration: 1000 });
    } catch (error) {
      print(() => `WalkingDebugPanel: ${printed(error)}`);
      showSnackBar(announcer, "复制失败", { isFailure: true });
    }
  };
  return (
    <section className={styles["panel"]} aria-label="导航调试">
      <CurrentLink record={record} />
      <Tabs selectedKey={index} onSelectionChange={(key) => setIndex(Number(key))}>
        <TabList aria-label="调试内容" className={styles["tabs"]!}>
          {tabs.map(({ name }, id) => (
            <Tab key={name} id={id} className={styles["tab"]!}>
              {name}
            </Tab>
          ))}
        </TabList>
        <TabPanel id={index} className={styles["text"]!}>
          {tab.show(record).map(({ heading, lines }, place) => (
            <div key={heading ?? place}>
              {heading && <h2>{heading}</h2>}
              {lines.map((line, i) => (
                <p key={i} data-current={line.startsWith(currentMark)}>
                  {line}
                </p>
              ))}
            </div>
          ))}
        </TabPanel>
      </Tabs>
      <Button className={styles["copy"]!} onPress={() => void copyCurrentTab()}>
        {`复制当前 Tab${count === undefined ? "" : ` (${count}条)`}`}
      </Button>
    </section>
  );
}

function CurrentLink({ record }: { record: WalkingDebugRecord }) {
  const { text, link } = currentLink(record.snapshot);
  const bearing = link && linkBearing(link);
  return (
    <p className={styles["link"]}>
      <span aria-hidden="true" style={bearing === undefined ? {} : { rotate: `${bearing}deg` }}>
        {bearing === undefined ? "•" : "↑"}
      </span>
      <span>{text}</span>
    </p>
  );
}
