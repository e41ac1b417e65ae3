import { useEffect, useRef, useState } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { showSnackBar } from "../../ui/pieces/snack-bar.ts";
import { SettingsRow } from "../settings/settings-row.tsx";
import { AppStoreService } from "../updates/app-store-service.ts";
import type { ServedMenu } from "../web/served-menu.ts";
import { ServedMenuView } from "../web/served-menu-view.tsx";
import { webPageRoute } from "../web/web-page-route.ts";
import styles from "./about-screen.module.css";

/** Which version this is, what its maker has to say, and the way to rate it. */
export function AboutScreen({ menu }: { menu: ServedMenu }) {
  const { pages, platform, announcer } = useUi();
  const heading = useRef<HTMLHeadingElement>(null);
  const version = useVersion();
  const rate = () =>
    new AppStoreService({ ...platform, pages, announcer }).openAppStore().catch((error: unknown) => {
      print(() => `AboutScreen: ${printed(error)}`);
      showSnackBar(announcer, "无法打开应用市场");
    });
  return (
    <ScreenFrame title={translateKey("A00103")} titleRef={heading} isTitleFirst>
      <ServedMenuView menu={menu} title={heading}>
        {(items) => (
          <>
            <div className={styles["version"]}>
              <img src={platform.assets.url("assets/image/Logo.png")} alt="" />
              <p>
                <span aria-hidden>{translateKey("A00104", { version })}</span>
                <span className="visually-hidden">{translateKey("A00105", { version })}</span>
              </p>
            </div>
            {items.map((page, index) => (
              <SettingsRow
                key={index}
                label={page.title}
                onPress={() => page.url !== "" && void pages.open(webPageRoute, page)}
              />
            ))}
            <SettingsRow label={translateKey("A00111")} beginsGroup onPress={() => void rate()} />
          </>
        )}
      </ServedMenuView>
    </ScreenFrame>
  );
}

function useVersion() {
  const { device } = useUi().platform;
  const [version, setVersion] = useState("");
  useEffect(() => {
    void device.packageInformation().then(
      (app) => setVersion(`${app.version}(${app.buildNumber})`),
      () => {},
    );
  }, [device]);
  return version;
}
