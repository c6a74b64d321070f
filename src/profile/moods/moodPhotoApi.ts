/*
 * Wraps the server calls for mood photos around a given transport. All but the request for upload
 * addresses pass their answer through mutation.
 */
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import { mutation } from "../../session/transport/pts";
import type { MoodFileSizes } from "../../wire/moods";

export function createMoodPhotoApi(transport: ApiTransport) {
  return {
    requestUploadUrls: async (sizes: MoodFileSizes) =>
      (await transport.post("/api/account.uploadMoodPhoto", sizes)).data,
    save: (moodId: string, kind: string) =>
      mutation(transport.postUntilAnswered("/api/account.saveMoodPhoto", { moodId, kind })),
    // Null takes the active mood off, and the hours are then left out of the body.
    setMood: (moodId: string | null, hours?: number) =>
      mutation(
        transport.postUntilAnswered("/api/account.setMood", moodId === null ? { moodId } : { moodId, hours }),
      ),
    remove: (moodId: string) => mutation(transport.post("/api/account.deleteMoodPhoto", { moodId })),
    list: () => mutation(transport.get("/api/account.getMoodPhotos")),
  };
}

export const moodPhotoApi = createMoodPhotoApi(apiTransport);
