import { Fragment } from "react";
import { Link } from "react-aria-components";
import { agreementPages } from "../../web/agreement-pages.ts";
import type { WebPage } from "../../web/web-page-route.ts";
import styles from "./sms-login-screen.module.css";

/** The names of the agreements, each a link to its text. */
export function AgreementLinks({ onOpen }: { onOpen: (page: WebPage) => void }) {
  return agreementPages.map((page, index) => (
    <Fragment key={page.url}>
      {index > 0 && <span aria-hidden="true">、</span>}
      <Link className={styles["link"]!} onPress={() => onOpen(page)}>
        {page.title}
      </Link>
    </Fragment>
  ));
}
