import { createHash } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

/** Packages that run in the browser: bundled once, ahead, for the dev server and for tests. Keep in step with package.json. */
export const packages = [
  "react",
  "react/jsx-runtime",
  "react/jsx-dev-runtime",
  "react-dom",
  "react-dom/client",
  "react-native-web",
  "react-native-safe-area-context",
  "react-native-svg",
  "@react-navigation/native",
  "@react-navigation/stack",
  "@react-navigation/bottom-tabs",
  "@legendapp/list/react-native",
  "zustand",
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

// The pre-bundled packages hold a copy of src/platform/toolkit. Vite makes them anew when a plugin's name changes,
// so this name changes with that folder.
const toolkit = new URL("src/platform/toolkit/", import.meta.url);
const digest = createHash("sha1");
for (const file of readdirSync(toolkit, { withFileTypes: true }))
  if (file.isFile()) digest.update(file.name).update(readFileSync(new URL(file.name, toolkit)));
const fresh = { name: `toolkit-${digest.digest("hex")}` };

export default defineConfig(({ mode }) => ({
  plugins: [react(), fresh],
  define: { __DEV__: JSON.stringify(mode !== "production"), global: "globalThis" },
  resolve: {
    extensions,
    alias: [
      {
        find: /^react-native$/,
        replacement: fileURLToPath(new URL("index.ts", toolkit)),
      },
      // react-native-svg asks for a package that react-native no longer brings.
      { find: "@react-native/assets-registry/registry", replacement: "react-native-web/asset-registry" },
    ],
  },
  optimizeDeps: { include: packages, rolldownOptions: { resolve: { extensions } } },
  build: {
    target: "es2023",
    chunkSizeWarningLimit: 1200,
    ...(process.env.WITH_HARNESS && {
      rolldownOptions: { input: ["index.html", "tests/e2e/harness/index.html"] },
    }),
  },
}));
