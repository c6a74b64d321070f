import { preloadPictureWorker } from "./images";
import { runFileJob } from "./internal/files/largeFiles";
import { runVideoJob } from "./internal/video/runVideoJob";

/** Fetches what files, photos and recordings are worked on with. A photo or a recording that is made offline needs it. */
export async function preloadMediaScripts(): Promise<void> {
  await Promise.all([runFileJob.preload(), preloadPictureWorker(), import("./internal/pickers/CameraPage")]);
  await runVideoJob.preload();
}
