import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import { emojiData } from "./tools/emojiData.ts";
import { compressPages, preloadEntry, wearLastLookFirst } from "./tools/pageBuild.ts";

/** Packages that run in the browser: bundled once, ahead, for the dev server and for tests. Keep in step with package.json. */
export const packages = [
  "react",
  "react/jsx-runtime",
  "react/jsx-dev-runtime",
  "react-dom",
  "react-dom/client",
  "react-native-web",
  "react-native-safe-area-context",
  "react-native-screens",
  "react-native-svg",
  "@react-navigation/native",
  "@react-navigation/stack",
  "@react-navigation/bottom-tabs",
  "@legendapp/list/react-native",
  "lottie-web/build/player/lottie_light",
  "zustand",
  "zustand/shallow",
  "qrcode-generator",
];

/** Packages for phones keep their browser side in files named *.web.js. */
export const extensions = [
  ".web.tsx",
  ".web.ts",
  ".web.js",
  ".mjs",
  ".js",
  ".mts",
  ".ts",
  ".jsx",
  ".tsx",
  ".json",
];

const toolkitFile = (name: string) => fileURLToPath(new URL(`src/platform/toolkit/${name}`, import.meta.url));

/** "react-native" is the platform's toolkit; packages get the part of it that holds no state. */
export const toolkit = {
  name: "toolkit",
  enforce: "pre" as const,
  resolveId: {
    filter: { id: /^react-native$/ },
    handler: (_id: string, importer?: string) =>
      toolkitFile(importer?.includes("/node_modules/") ? "forLibraries.ts" : "index.ts"),
  },
};

/** The encryption library asks for modules of Node, in a branch that no browser takes. */
const olmWithoutNode = {
  name: "olm-without-node",
  apply: "build" as const,
  enforce: "pre" as const,
  resolveId: {
    filter: { id: /^(crypto|fs|path)$/ },
    handler: (_id: string, importer?: string) => (importer?.endsWith("/olm/olm.js") ? "\0nothing" : null),
  },
  load: { filter: { id: /^\0nothing$/ }, handler: () => "export {};" },
};

/** Compressing the pages takes its time, which is nothing to warn a newcomer of. */
const checks = { bundlerTimings: false };

export default defineConfig(({ mode }) => ({
  plugins: [react(), toolkit, olmWithoutNode, emojiData, preloadEntry, wearLastLookFirst, compressPages],
  define: { __DEV__: JSON.stringify(mode !== "production"), global: "globalThis" },
  resolve: {
    extensions,
    alias: [
      // react-native-svg asks for a package that react-native no longer brings.
      { find: "@react-native/assets-registry/registry", replacement: "react-native-web/asset-registry" },
    ],
  },
  worker: { format: "es" as const, rolldownOptions: { checks } },
  optimizeDeps: {
    // SQLite finds its WebAssembly beside its own file, so that file must stay where it is.
    exclude: ["@evolu/sqlite-wasm"],
    include: packages,
    rolldownOptions: { resolve: { extensions }, plugins: [toolkit] },
  },
  build: {
    target: "es2023",
    chunkSizeWarningLimit: 1600,
    rolldownOptions: {
      checks,
      // Nothing happens on import, so a part of the kit comes with the first screen that uses it, not with UiKit.ts.
      treeshake: { moduleSideEffects: [{ test: /\/src\/uikit\/.*\.tsx?$/, sideEffects: false }] },
      ...(process.env.PAGE_TO_BUILD && { input: process.env.PAGE_TO_BUILD }),
    },
  },
}));
