import { openScannerPage } from "../reading/open-scanner-page.tsx";
import { documentScanner } from "../reading/scanner-kind.ts";
import type { OpenSubPage } from "../recognition/recognition-sub-page.ts";
import { AndroidDocumentDetector } from "./android-document-detector.ts";

export const openSubPage: OpenSubPage = ({ get }) =>
  openScannerPage(get, documentScanner(get(AndroidDocumentDetector)));
