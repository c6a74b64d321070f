/*
 * Checks how ids become paths below an account's media root, and how those paths are created,
 * replaced, deleted and rebased. The files live in the scripted platform, whose `tree()` shows
 * what is left after each step. "me" is made the active account before every test, because the
 * conversation paths are built from it.
 */
import { createHash } from "node:crypto";
import { beforeEach, describe, expect, it } from "vitest";
import { documentDir, isDir, readText } from "../../platform/files";
import { testPlatform } from "../../platform/testing";
import { clearActiveAccount, setActiveAccount } from "../../session/account/accountScope";
import {
  ensureMediaDir,
  mediaPathFor,
  moveReplacing,
  rebaseToDocumentDir,
  removeAccountMedia,
  removeConversationMedia,
  thumbPathFor,
} from "./mediaDirectory";
import { safeName } from "./safeName";

const root = `${documentDir}/chat-media/me`;
const digestName = (id: string) => `x-${createHash("sha256").update(id).digest("hex")}`;

beforeEach(async () => {
  testPlatform.reset();
  await setActiveAccount("me");
});

describe("a name made of an id", () => {
  it.each(["0b9f6c1e-5a2d-4c3b-8e7f-123456789abc", "pack_1.v2", "a".repeat(100)])("stays %s", (id) => {
    expect(safeName(id)).toBe(id);
  });

  // The limits lie close together: 100 characters stay, 101 do not. "a\n" is hidden too, as `$`
  // without the `m` flag matches only at the very end.
  it.each(["", "..", ".hidden", "../../x", "a/b", "a\\b", "a\n", "кот", "a".repeat(101)])(
    "hides %j",
    (id) => {
      expect(safeName(id)).toBe(digestName(id));
    },
  );

  it("cannot lead out of the conversation's directory", async () => {
    const [up, far] = [digestName(".."), digestName("/../../x")];
    // Conversation, name and extension are each checked on their own, so a slash in one of them
    // cannot add a level to the path.
    expect(await mediaPathFor("..", "/../../x", "/../../x")).toBe(`${root}/${up}/${far}.${far}`);
    expect(await thumbPathFor("chat", "..")).toBe(`${root}/chat/thumbs/${up}.jpg`);
  });
});

it("creates a conversation's directories, but only for an active account", async () => {
  await ensureMediaDir("chat");
  expect(await isDir(`${root}/chat/thumbs`)).toBe(true);
  await clearActiveAccount();
  await expect(ensureMediaDir("chat")).rejects.toThrow("accountScope: нет активного аккаунта");
  // Creating fails without an account, but removing resolves, because the failed path lookup is
  // taken to mean that there is nothing to delete.
  await expect(removeConversationMedia("chat")).resolves.toBeUndefined();
});

it("deletes one conversation or one account, and nothing for an empty or climbing id", async () => {
  const other = `${documentDir}/chat-media/other/chat/c.jpg`;
  for (const path of [`${root}/chat/thumbs/a.jpg`, `${root}/group/b.jpg`, other])
    testPlatform.files.put(path, "");

  // Empty ids return early. ".." passes that check, but turns into a digest name for which no
  // folder exists.
  await Promise.all([removeConversationMedia(""), removeConversationMedia(".."), removeAccountMedia("")]);
  await removeConversationMedia("chat");
  expect(testPlatform.files.tree()).toEqual([`${root}/group/b.jpg`, other]);
  // Removing an account passes the error on, whereas removing a conversation would only log it.
  testPlatform.files.fail("unlink", new Error("EIO"));
  await expect(removeAccountMedia("me")).rejects.toThrow("EIO");
  testPlatform.files.fail("unlink", null);
  await removeAccountMedia("me");
  expect(testPlatform.files.tree()).toEqual([other]);
});

it("replaces a file by a move, and keeps it when the move fails", async () => {
  const [from, to] = [`${root}/new`, `${root}/old`];
  testPlatform.files.put(from, "new");
  testPlatform.files.put(to, "old");
  await expect(moveReplacing(`${root}/missing`, to)).rejects.toThrow();
  expect(await readText(to)).toBe("old");

  await moveReplacing(from, to);
  // Source and target are the same here, so no move is made and the file stays.
  await moveReplacing(to, to);
  expect(testPlatform.files.tree()).toEqual([to]);
  expect(await readText(to)).toBe("new");
});

// The first path is cut at the first "/Documents/" only, so the inner folder of that name
// survives. The second already lies in the target directory, and the third has no such segment;
// both give null.
it.each([
  ["/old/Documents/a/Documents/b", "/new/Documents/a/Documents/b"],
  ["/new/Documents/a", null],
  ["/old/Caches/a", null],
])("rebases %s to %s", (path, rebased) => {
  expect(rebaseToDocumentDir(path, "/new/Documents//")).toBe(rebased);
});
