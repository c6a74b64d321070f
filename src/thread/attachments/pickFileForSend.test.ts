/*
 * Runs pickFileForSend against the test platform, with one stored file and an account limit of 100
 * bytes. The first table covers the media kind, type and fallback name; the second covers the
 * picks that end in null.
 */
import { beforeEach, expect, it } from "vitest";
import { cacheDir } from "../../platform/files";
import { testPlatform } from "../../platform/testing";
import { useLimitsStore } from "../../session/account/limitsStore";
import type { AccountLimits } from "../../wire/account";
import { pickFileForSend } from "./pickFileForSend";

const uri = `${cacheDir}/document`;

beforeEach(() => {
  testPlatform.reset();
  testPlatform.files.put(uri, "content");
  useLimitsStore.setState({ limits: { chatMediaMaxBytes: 100 } as AccountLimits });
});

it.each([
  ["audio/ogg", { mediaKind: "audio", mime: "audio/ogg" }],
  ["image/png", { mediaKind: "file", mime: "image/png" }],
  [null, { mediaKind: "file", mime: "application/octet-stream" }],
])("a document of the type %s is sent as %j", async (type, expected) => {
  // The null name forces the generated one, which is why the pattern expects digits after "file-".
  testPlatform.pick.document({ uri, type, name: null, size: null });
  expect(await pickFileForSend()).toMatchObject({
    ...expected,
    fileName: expect.stringMatching(/^file-\d+$/),
  });
});

it.each([
  ["a closed picker", "cancel" as const, 0],
  ["a file over the limit", { uri, type: null, name: "a", size: 101 }, 1],
])("%s copies nothing", async (_, picked, alerts) => {
  // 101 bytes is just over the limit. A tree that still holds only the source proves that no copy
  // was made.
  testPlatform.pick.document(picked);
  expect([await pickFileForSend(), testPlatform.files.tree(), testPlatform.alerts.shown.length]).toEqual([
    null,
    [uri],
    alerts,
  ]);
});
