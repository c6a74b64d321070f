/*
 * Makes a group chat full of photos for the signed-in user. The group is created through the app,
 * the pictures are drawn and written to its media folder, and then the messages that point to them
 * go into the database over a separate connection. The files come before the rows, so no message
 * names a picture that is yet to be written.
 */
import { createChatDb } from "../../src/chatdata/db/chatDb";
import { getDbKey } from "../../src/chatdata/db/dbKey";
import { closeDb } from "../../src/chatdata/db/handle";
import { ensureMediaDir, mediaPathFor, thumbPathFor } from "../../src/chatdata/files/mediaDirectory";
import type { ChatMessage } from "../../src/chatdata/model/message";
import { groupActions } from "../../src/chats/actions/groupActions";
import { openDatabase } from "../../src/platform/database";
import { writeBytes } from "../../src/platform/files";
import { uuid } from "../../src/platform/random";
import { dbNameFor } from "../../src/session/account/accountScope";
import { myUserId } from "../../src/session/account/myUserId";

/** The photos take turns with this many files, which is more than a screen ever holds. */
const PICTURES = 120;
const PHOTO = { width: 2048, height: 1536 };
/**
 * A quarter of the photo on each side, so both have the same shape.
 */
const PREVIEW = { width: 512, height: 384 };
/**
 * Shared by all the photos. The dimensions and the type fit the drawn files, but the size and the
 * hash are not computed from them.
 */
const DESCRIPTOR = {
  ...PHOTO,
  mediaKind: "photo",
  key: btoa("k".repeat(32)),
  iv: btoa("i".repeat(16)),
  sha256: btoa("s".repeat(32)),
  mime: "image/jpeg",
  size: 400_000,
  blurhash: "LEHV6nWB2yk8pyo0adR*.7kCMdnj",
} as const;

export interface PhotoHistory {
  title: string;
  photos: number;
  hoursApart: number;
}

/** A group of the user's own photos, written past the stores: the app shows it after its next start. */
export async function fillPhotos({ title, photos, hoursApart }: PhotoHistory): Promise<void> {
  const conversationId = await groupActions.create(uuid(), title, []);
  // Fewer photos than `PICTURES` need only as many files. With more, the files repeat: the photo
  // with index 120 shows file 0 again.
  const files = await writePictures(conversationId, Math.min(photos, PICTURES));
  const end = Date.now();
  // The newest photo lies one gap before now: three photos 2 hours apart are 6, 4 and 2 hours old.
  const messages = Array.from(
    { length: photos },
    (_, n): ChatMessage => ({
      ...files[n % files.length],
      conversationId,
      senderId: myUserId(),
      msgId: uuid(),
      serverId: uuid(),
      kind: "media",
      body: "",
      status: "sent",
      sentAt: end - (photos - n) * hoursApart * 3_600_000,
      media: { ...DESCRIPTOR, blobId: uuid() },
      mediaState: "local",
    }),
  );

  const file = { name: dbNameFor(myUserId()), key: await getDbKey(myUserId()) };
  const [connection] = await Promise.all([openDatabase(file), closeDb()]);
  await connection.transaction(async (tx) => {
    const db = createChatDb(tx);
    await db.ensureConversation({ id: conversationId, type: "group" }, { lastMessageAt: end });
    await db.insertMessagesWithIds(messages);
  });
  // Moves the write-ahead log into the database file and empties it, so that the next start has no
  // log to read through.
  await connection.execute("PRAGMA wal_checkpoint(TRUNCATE)");
  await connection.close();
}

async function writePictures(conversationId: string, count: number) {
  await ensureMediaDir(conversationId);
  const files = [];
  for (let n = 0; n < count; n++) {
    const mediaPath = await mediaPathFor(conversationId, `photo${n}`, "jpg");
    const mediaThumbPath = await thumbPathFor(conversationId, `photo${n}`);
    await writeBytes(mediaPath, await landscape(n, PHOTO));
    // The preview is drawn anew, not scaled down. It shows the same scene because everything in
    // `landscape` follows from `n` and the proportions of the canvas.
    await writeBytes(mediaThumbPath, await landscape(n, PREVIEW));
    files.push({ mediaPath, mediaThumbPath });
  }
  return files;
}

/** Hills under a sky, in a hue of their own. */
async function landscape(n: number, { width, height }: typeof PHOTO): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) throw new Error("There is no canvas to draw on.");
  // Hues wrap around at 360, so picture 8 has 376, which is 16. As 47 and 360 share no divisor, a
  // hue returns only after 360 pictures.
  context.fillStyle = `hsl(${n * 47} 60% 75%)`;
  context.fillRect(0, 0, width, height);
  // Each hill is drawn over the one before, lower and darker: the tops go from 0.4 to 0.7 of the
  // height, measured from above, and the lightness from 55% to 28%.
  for (let hill = 0; hill < 4; hill++) {
    context.fillStyle = `hsl(${n * 47 + 40} 45% ${55 - hill * 9}%)`;
    context.beginPath();
    context.arc(
      (((n + hill * 3) % 7) * width) / 6,
      height * (1.1 + hill * 0.1),
      height * 0.7,
      0,
      2 * Math.PI,
    );
    context.fill();
  }
  return new Uint8Array(await (await canvas.convertToBlob({ type: "image/jpeg" })).arrayBuffer());
}
