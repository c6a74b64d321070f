// This folder is everything that the device gives the app: storage, database, crypto, network, camera,
// pushes. It is the only place that knows the browser, and each module also has a side for tests in Node.

import { buildValue } from "./buildValues";
import { cacheDir, documentDir, mkdir } from "./files";
import { handOverAppLink, receiveAppLinks } from "./internal/appLinks";
import { sweepScratchFiles } from "./internal/files/scratch";
import { openTray } from "./internal/notifications/tray";
import { hasPhoneRunBefore } from "./internal/page/look";
import { profile } from "./internal/profile";
import { isNode } from "./internal/runtime";
import { becomeOnlyTab } from "./internal/singleTab";
import { keepFilesWhileIdle } from "./internal/storage/keepFilesWhileIdle";
import { requireStorage, warnOfStorageInMemory } from "./internal/storage/trial";

export { profile };

async function prepareFolders(): Promise<void> {
  await Promise.all([mkdir(documentDir), mkdir(cacheDir)]);
  await sweepScratchFiles();
}

/**
 * The page awaits this before it loads the app. It stays pending for as long as another tab runs the same
 * profile: the two could not share the database, and would corrupt each other's encryption sessions.
 */
export async function preparePlatform(): Promise<void> {
  if (isNode) return;
  await requireStorage();
  await becomeOnlyTab(() => handOverAppLink(profile));
  receiveAppLinks(profile);
  openTray();
  await prepareFolders().catch((error: unknown) => console.warn("[platform] folders not ready:", error));
  keepFilesWhileIdle();
  if (buildValue("PLATFORM_TEST") === "1") {
    const { testPlatform } = await import("./testing");
    Object.assign(window, { testPlatform });
  } else if (!hasPhoneRunBefore()) {
    // The windows of tests are all private.
    warnOfStorageInMemory().catch((error: unknown) => console.warn("[platform] storage not tried:", error));
  }
}
