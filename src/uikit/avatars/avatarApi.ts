/*
 * Wraps the account calls for profile photos and returns their payloads without the transport's
 * envelope. An upload first asks for its slots and, once the files are stored, confirms the new
 * id.
 */
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import { mutation } from "../../session/transport/pts";
import type { AvatarSlots, FullUser } from "../../wire/records";
import type { AvatarProviders } from "./addresses";

export function createAvatarApi(transport: ApiTransport) {
  return {
    /** The sizes are those of the two files, in bytes. */
    async requestUploadUrls(sizes: { sizeFull: number; sizeSmall: number }): Promise<AvatarSlots> {
      return (await transport.post("/api/account.uploadProfilePhoto", sizes)).data;
    },
    async confirmAvatar(avatarId: string): Promise<FullUser> {
      // Confirming and deleting change the account, so both pass through mutation and give back
      // the updated user.
      return (await mutation(transport.postUntilAnswered("/api/account.updateProfilePhoto", { avatarId })))
        .user;
    },
    async deleteAvatar(): Promise<FullUser> {
      return (await mutation(transport.postUntilAnswered("/api/account.deleteProfilePhoto"))).user;
    },
    async getProviders(): Promise<{ providers: AvatarProviders }> {
      return (await transport.get("/api/account.getAvatarProviders")).data;
    },
  };
}

/**
 * The methods do not use "this", so they can be taken out of the object and called alone.
 */
export const { requestUploadUrls, confirmAvatar, deleteAvatar, getProviders } = createAvatarApi(apiTransport);
