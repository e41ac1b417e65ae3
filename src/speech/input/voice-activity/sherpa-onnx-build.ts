import { fileURLToPath } from "node:url";
import type { Plugin } from "vite";

const ownFile = (name: string) => fileURLToPath(new URL(name, import.meta.url));

const modules: Readonly<Record<string, string>> = {
  fs: ownFile("./node-files.ts"),
  path: "path-browserify",
  crypto: ownFile("./node-crypto.ts"),
};

/** The detector's WebAssembly build was made for Node: inside that package alone, Node's modules mean our stand-ins. */
export function sherpaOnnxForBrowsers(): Plugin {
  return {
    name: "sherpa-onnx-for-browsers",
    enforce: "pre",
    resolveId(source, importer) {
      const module = importer?.includes("/sherpa-onnx/") && modules[source.replace(/^node:/, "")];
      return module ? this.resolve(module, ownFile("./voice-activity.worker.ts")) : undefined;
    },
    transform: {
      filter: { id: /\/sherpa-onnx\/sherpa-onnx-wasm-nodejs\.js/ },
      handler: (code) => ({ code: `var __dirname = "/", __filename = "/sherpa-onnx.js";\n${code}`, map: null }),
    },
  };
}
