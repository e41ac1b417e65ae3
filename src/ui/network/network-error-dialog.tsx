import { ModalOverlay } from "react-aria-components";
import type { PageProps } from "../pages/page-context.ts";
import type { PageStack } from "../pages/page-stack.ts";
import { NetworkErrorView } from "./network-error-view.tsx";
import styles from "./network-error.module.css";

type Settings = { /** The short vibration that goes with the closing. */ vibrate: () => void };

/** Says over a page that what was wanted there needs a network. Ends when the user has gone on. */
export function showNetworkErrorDialog(pages: PageStack, vibrate: () => void) {
  return pages.openDialog<Settings, void>("NetworkErrorDialog", NetworkErrorDialog, { vibrate });
}

function NetworkErrorDialog({ args: { vibrate }, close }: PageProps<Settings>) {
  return (
    <ModalOverlay isOpen isDismissable onOpenChange={(isOpen) => !isOpen && close()} className={styles["barrier"]!}>
      <NetworkErrorView vibrate={vibrate} onClose={() => close()} />
    </ModalOverlay>
  );
}
