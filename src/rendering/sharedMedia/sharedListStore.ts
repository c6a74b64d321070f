import { onlyLatest } from "../../foundation/async/onlyLatest";
import { create } from "../../platform/store";
import { loadSharedPage, type SharedMediaCategory, type SharedMediaPage } from "./sharedMediaLoading";

export interface SharedListState extends SharedMediaPage {
  loading: boolean;
  /** Reads anew all that is loaded, so that the list does not shrink to one page. Fails when it could not. */
  reload(): Promise<void>;
  loadMore(): Promise<void>;
  /** Loads every entry that was sent at `time` or later. */
  loadThrough(time: number): Promise<void>;
}

/** A jump to an old month should take few reads. */
const JUMP_PAGE = 300;

/** The loaded entries of one category. The action that was started last wins. */
export function createSharedListStore(
  conversationId: string,
  category: SharedMediaCategory,
  pageSize: number,
) {
  const beginLoad = onlyLatest();

  return create<SharedListState>()((set, get) => {
    async function load(warning: string, read: (isLatest: () => boolean) => Promise<SharedMediaPage>) {
      const isLatest = beginLoad();
      const list = await read(isLatest).catch((error) => console.warn(warning, error));
      if (isLatest()) set({ ...(list ?? {}), loading: false });
    }

    async function extended({ entries, next }: SharedMediaPage, limit: number): Promise<SharedMediaPage> {
      const page = await loadSharedPage(conversationId, category, next, limit);
      return { entries: [...entries, ...page.entries], next: page.next };
    }

    return {
      entries: [],
      next: null,
      loading: true,

      async reload() {
        const isLatest = beginLoad();
        const limit = Math.max(pageSize, get().entries.length);
        const list = await loadSharedPage(conversationId, category, undefined, limit);
        if (isLatest()) set({ ...list, loading: false });
      },

      async loadMore() {
        if (!get().next || get().loading) return;
        set({ loading: true });
        await load(`[sharedMedia] не удалось догрузить вкладку ${category}:`, () =>
          extended(get(), pageSize),
        );
      },

      async loadThrough(time) {
        const reaches = ({ entries, next }: SharedMediaPage) =>
          !next || (entries.at(-1)?.message.sentAt ?? time) < time;
        if (reaches(get())) return;
        set({ loading: true });
        await load(`[sharedMedia] не удалось догрузить вкладку ${category} до месяца:`, async (isLatest) => {
          let list: SharedMediaPage = get();
          while (isLatest() && !reaches(list)) list = await extended(list, Math.max(pageSize, JUMP_PAGE));
          return list;
        });
      },
    };
  });
}
