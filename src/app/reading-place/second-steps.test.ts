import { test } from "vitest";
import { takeRandomSteps } from "./test-random-steps.ts";

test("whatever happens on walk 6, the reader keeps their line and the focus its name", () => takeRandomSteps(6));
