// Brings the Android tools alone; the tests then build the package, too.
import { installTools } from "./tools.mjs";

installTools();
