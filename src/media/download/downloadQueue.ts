import { currentStay, type Stay } from "../../session/account/stay";
import { moreUrgent, nextDownload, type Turn } from "./downloadRules";

interface Entry extends Turn {
  stay: Stay;
  begin(): void;
  /** Settles as the download does. */
  ended: Promise<void>;
}

const waiting = new Map<string, Entry>();
const running = new Map<string, Entry>();
let requests = 0;

export const isDownloading = (key: string) => running.get(key)?.stay.isOver === false;

/** Runs the download when its turn comes. Whoever asks again moves it forward, and waits for the same one. */
export function downloadInTurn(asked: Omit<Turn, "order">, download: () => Promise<void>): Promise<void> {
  const { key, wish } = asked;
  const known = running.get(key) ?? waiting.get(key);
  if (known?.stay.isOver) {
    // It keeps nothing for the present stay, but works with the same files until it has ended.
    const begin = () => downloadInTurn(asked, download);
    return known.ended.then(begin, begin);
  }
  const order = ++requests;
  if (known) {
    Object.assign(known, { wish: moreUrgent(known.wish, wish), order });
    startNext();
    return known.ended;
  }

  let begin = () => {};
  const turn = new Promise<void>((resolve) => {
    begin = resolve;
  });
  const ended = turn.then(download).finally(() => {
    running.delete(key);
    startNext();
  });
  waiting.set(key, { ...asked, stay: currentStay(), order, begin, ended });
  startNext();
  return ended;
}

function startNext(): void {
  const next = nextDownload([...waiting.values()], [...running.values()]);
  const entry = next && waiting.get(next.key);
  if (!entry) return;
  waiting.delete(entry.key);
  running.set(entry.key, entry);
  entry.begin();
  startNext();
}
