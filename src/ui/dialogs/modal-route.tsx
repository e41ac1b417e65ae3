import { useEffect, useRef, type ReactNode, type RefObject } from "react";
import { Dialog, Modal, ModalOverlay } from "react-aria-components";
import { VisuallyHiddenButton } from "./visually-hidden-button.tsx";
import styles from "./modal-route.module.css";

type ModalRouteProps = {
  /** What the screen reader says when the dialog opens, unless a heading inside does. */
  label?: string;
  /** The id of what it says further. */
  describedBy?: string;
  /** What the way out around the dialog is called. */
  closingLabel?: string;
  isDismissable?: boolean;
  onClose: () => void;
  look?: "card" | "sheet";
  role?: "dialog" | "alertdialog";
  children: ReactNode;
};

/** The frame of every dialog: what lies under it is out of reach, and the focus returns when it closes. */
export function ModalRoute({
  label,
  describedBy,
  closingLabel = "关闭弹窗",
  isDismissable = true,
  onClose,
  look = "card",
  role,
  children,
}: ModalRouteProps) {
  const dialog = useRef<HTMLElement>(null);
  return (
    <ModalOverlay
      isOpen
      isDismissable={isDismissable}
      isKeyboardDismissDisabled={!isDismissable}
      onOpenChange={(isOpen) => !isOpen && onClose()}
      className={`${styles["barrier"]} ${styles[look]}`}
    >
      <Modal className={styles["window"]!}>
        <Dialog
          ref={dialog}
          className={styles["dialog"]!}
          aria-label={label}
          aria-describedby={describedBy}
          role={role}
        >
          {children}
          {isDismissable && <VisuallyHiddenButton label={closingLabel} onPress={onClose} />}
          <FirstFocus dialog={dialog} />
        </Dialog>
      </Modal>
    </ModalOverlay>
  );
}

/**
 * Stands last in a dialog, so that what wants the focus has it by then. A dialog that has to focus itself does so twice,
 * half a second apart, and its title would be read twice.
 */
function FirstFocus({ dialog }: { dialog: RefObject<HTMLElement | null> }) {
  useEffect(() => {
    if (!dialog.current?.contains(document.activeElement)) dialog.current?.focus();
  }, [dialog]);
  return null;
}
