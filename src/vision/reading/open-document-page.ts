import { openScannerPage } from "./open-scanner-page.tsx";
import { documentScanner } from "./scanner-kind.ts";
import type { OpenSubPage } from "../modes/recognition-sub-page.ts";
import { AndroidDocumentDetector } from "../documents/android-document-detector.ts";

export const openSubPage: OpenSubPage = ({ get }) =>
  openScannerPage(get, documentScanner(get(AndroidDocumentDetector)));
