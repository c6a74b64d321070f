/*
 * Writes a sample history to an account's file, opens it through the app's store and times
 * listing, opening a conversation, searching and storing incoming messages. The steps share one
 * store and one database, so their order matters: the batches add rows and therefore follow the
 * reading steps, and the file is deleted before the making of a new one is timed. A check throws
 * when a step did less than it should, because its time would then mean nothing.
 */
import { chatWriter, useChatStore } from "../../src/chatdata/chatData";
import {
  chatDbHandle,
  chatDbLazy,
  closeDb,
  deleteDbFor,
  isMessageSearchReady,
} from "../../src/chatdata/db/handle";
import { registerAllBundles } from "../../src/foundation/i18n/registerAllBundles";
import { setActiveAccount } from "../../src/session/account/accountScope";
import { type Figure, median, medianMs } from "../report";
import { MESSAGES_PER_CONVERSATION, type SampleHistory, sampleHistory, storeHistory } from "./sampleHistory";

const ACCOUNT = "bench";
const RUNS = 15;
const SEARCH_PAGE = 30;
const BATCH = 50;
const BATCH_RUNS = 40;

/** Medians over a history of that many conversations, through the app's own store and writer. */
export async function measureHistory(conversationCount: number): Promise<Figure[]> {
  registerAllBundles();
  const history = sampleHistory(conversationCount);
  await storeHistory(ACCOUNT, history);
  await setActiveAccount(ACCOUNT);
  // The first open also builds the search index, so it is done here, ahead of the timings.
  await chatDbHandle();
  check(isMessageSearchReady(), "search is switched off");

  const figures = [await list(history), await firstWindow(history)];
  // From rare words to the most frequent one, so that the number of hits grows from figure to
  // figure.
  for (const rank of [600, 100, 10, 1]) figures.push(await search(history, rank));
  figures.push(await search(history, 1, history.conversationIds[0]));
  figures.push(await queuedMessages());
  for (const spread of [1, 5, BATCH]) figures.push(...(await incomingBatches(history, spread)));

  await useChatStore.getState().clear({ keepDisk: true });
  await deleteDbFor(ACCOUNT);
  figures.push(await newFile());
  // 1000 conversations of 200 messages give "200k", and 100 give "20k".
  const size = `${(conversationCount * MESSAGES_PER_CONVERSATION) / 1000}k`;
  return figures.map((figure) => ({ ...figure, what: `${size}: ${figure.what}` }));
}

async function newFile(): Promise<Figure> {
  const times: number[] = [];
  for (let run = 0; run < 5; run++) {
    // Each round needs the file to be absent: the caller deletes it before the first one, and the
    // line below before each of the others.
    times.push(await medianMs(1, chatDbHandle));
    await deleteDbFor(ACCOUNT);
  }
  return { what: "make a new account's file, SQLite being started", value: median(times), unit: "ms" };
}

async function list({ conversationIds }: SampleHistory): Promise<Figure> {
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    // Closing stays outside the timing, but it makes `rehydrate` open the file again in each run.
    await closeDb();
    times.push(await medianMs(1, useChatStore.getState().rehydrate));
  }
  const listed = Object.keys(useChatStore.getState().conversations);
  check(listed.length === conversationIds.length, "the list is incomplete");
  return {
    what: `open the file and list ${listed.length} conversations`,
    value: median(times),
    unit: "ms",
    limit: 150,
  };
}

/** Another conversation at each run, so that its rows are not in SQLite's cache. */
async function firstWindow({ conversationIds }: SampleHistory): Promise<Figure> {
  // Takes the first 15 conversations, so the history must have at least that many. Each holds
  // about 200 messages, and `hasMore` confirms that the window left some of them out.
  const value = await medianMs(RUNS, async (run) => {
    const id = conversationIds[run] ?? "";
    await useChatStore.getState().hydrateConversation(id);
    check(useChatStore.getState().hasMore[id] === true, "the window is not full");
  });
  return { what: "first window of a conversation", value, unit: "ms", limit: 10 };
}

/** Words of about the same frequency take turns, so that a rare word's rows are not in the cache. */
async function search({ word }: SampleHistory, rank: number, conversationId?: string): Promise<Figure> {
  // For rank 600 the runs 0 to 14 look for the words of rank 600 to 684. For rank 1 the rounding
  // down leaves the same word in each run. The asterisk makes it a search by prefix.
  const find = (run: number, limit: number) =>
    chatDbLazy.searchMessages({
      match: `"${word(Math.floor(rank * (1 + run / 100)))}"*`,
      conversationId,
      limit,
    });
  const value = await medianMs(RUNS, (run) => find(run, SEARCH_PAGE));
  // Counts the hits of run 0 without the page limit, for the label only; this search is not timed.
  const hits = await find(0, Number.MAX_SAFE_INTEGER);
  check(hits.length > 0, "nothing was found");
  const where = conversationId ? "in one conversation" : "everywhere";
  return { what: `search ${where}, a word with some ${hits.length} hits`, value, unit: "ms", limit: 30 };
}

async function queuedMessages(): Promise<Figure> {
  const value = await medianMs(3, () => chatDbLazy.getQueuedMessages());
  return { what: "look for queued messages", value, unit: "ms" };
}

/**
 * Mostly the commit: random ids touch pages all over two indexes, and each of them is encrypted anew.
 * Now and then a batch also has to empty the write-ahead log, which only the mean shows.
 */
async function incomingBatches(
  { conversationIds, nextMessage }: SampleHistory,
  spread: number,
): Promise<Figure[]> {
  // All messages are made before the clock starts. A spread of 5 deals the 50 messages of a batch
  // out as 10 to each of the first five conversations, and a spread of 1 gives them all to one.
  const batches = Array.from({ length: BATCH_RUNS }, () =>
    Array.from({ length: BATCH }, (_, index) => nextMessage(conversationIds[index % spread] ?? "")),
  );
  const startedAt = performance.now();
  const value = await medianMs(BATCH_RUNS, async (run) => {
    const batch = batches[run] ?? [];
    const stored = await chatWriter.appendIncoming(batch, {
      ingested: batch.map(({ serverId }) => serverId),
    });
    check(stored.length === BATCH, "the batch was not stored");
  });
  // Taken over the whole loop, so it includes the little work around each write as well as the
  // rare slow batches that the median hides.
  const mean = (performance.now() - startedAt) / BATCH_RUNS;
  const what = `write ${BATCH} incoming messages of ${spread} conversation(s)`;
  return [
    { what, value, unit: "ms", limit: 10 },
    { what: `${what}, mean`, value: mean, unit: "ms" },
  ];
}

function check(holds: boolean, otherwise: string): void {
  if (!holds) throw new Error(`The measurement is void: ${otherwise}.`);
}
