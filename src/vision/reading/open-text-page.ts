import { openScannerPage } from "./open-scanner-page.tsx";
import { textScanner } from "./scanner-kind.ts";
import { PaddleOcrPlugin } from "../text/paddle-ocr-plugin.ts";
import type { OpenSubPage } from "../modes/recognition-sub-page.ts";

export const openSubPage: OpenSubPage = ({ get }) => openScannerPage(get, textScanner(get(PaddleOcrPlugin)));
