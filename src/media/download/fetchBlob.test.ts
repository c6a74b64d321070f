/*
 * Checks that signing out cancels a running transfer, and that the caller of fetchBlob sees the
 * rejection instead of waiting for ever.
 */
import { expect, it, vi } from "vitest";
import { transfer } from "../../platform/transfers";
import { beginStay, endStay } from "../../session/account/stay";
import { chatMediaApi } from "../transfer/chatMediaApi";
import { fetchBlob } from "./fetchBlob";

vi.mock("../../platform/transfers", { spy: true });

it("ends a download when its user signs out", async () => {
  let cancel = () => {};
  const done = new Promise<never>((_, reject) => {
    cancel = () => reject(new Error("cancelled"));
  });
  vi.mocked(transfer).mockReturnValue({ done, cancel });
  const data = { downloadUrl: "/film" };
  vi.spyOn(chatMediaApi, "getMediaUrl").mockResolvedValue({ data } as never);
  beginStay("anna");
  const blob = { blobId: "film", key: "", iv: "", sha256: "" };
  const fetching = fetchBlob({ blob, maxBytes: 1, tempName: "film", target: "/film" });
  // The transfer begins after an awaited call for the media URL. Until then fetchBlob has no
  // cancel registered, and a sign-out would end nothing.
  await vi.waitFor(() => expect(transfer).toHaveBeenCalled());
  endStay();
  await expect(fetching).rejects.toThrow("cancelled");
});
