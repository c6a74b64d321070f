/*
 * Holds the list of blocked users for a screen, and keeps it up to date. The first page is read at
 * each focus, on a pull and when the store's `blockedRevision` changes, and replaces whatever was
 * held; `loadMore` adds to it. If no list has been read once loading ends, quiet retries take over
 * from the alert until one arrives.
 */
import { useCallback, useEffect, useState } from "react";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { untilDone } from "../../foundation/async/retries";
import { alertingFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { useFocusEffect } from "../../platform/navigation";
import { contactActions } from "../actions/contactActions";
import { type BlockedPageRequest, contactsApi } from "../contacts/contactsApi";
import { useContactsStore } from "../contacts/contactsStore";
import { appendBlockedPage, type BlockedList, EMPTY_BLOCKED_LIST, removeBlocked } from "./blockedList";

async function fetchPage(request?: BlockedPageRequest) {
  const { data: page } = await contactsApi.getBlocked(request);
  // The user directory learns the cards as well, before the page reaches the list.
  useUserDirectoryStore.getState().rememberUsers(page.users);
  return page;
}

/** A failure ends in an alert, and leaves the list as it was. `users` are undefined until the list could be read. */
export function useBlockedUsers() {
  const [list, setList] = useState<BlockedList>();
  const [loading, setLoading] = useState(true);
  const [refreshing, setRefreshing] = useState(false);
  const [loadingMore, setLoadingMore] = useState(false);

  const readFirstPage = useCallback(
    async () => setList(appendBlockedPage(EMPTY_BLOCKED_LIST, await fetchPage())),
    [],
  );

  const loadFirstPage = useCallback(async () => {
    await alertingFailure(readFirstPage(), t("contacts.blockedLoadFailed"));
    // Reached after a failure too, since `alertingFailure` has dealt with it; otherwise the
    // spinner would stay.
    setLoading(false);
    setRefreshing(false);
  }, [readFirstPage]);

  const isMissing = !loading && !list;
  useEffect(() => {
    // The returned stopper is the effect's cleanup, so the retries end when a list arrives, a new
    // load starts or the screen goes.
    if (isMissing) return untilDone(readFirstPage, "[contacts] список заблокированных не прочитан:");
  }, [isMissing, readFirstPage]);

  useFocusEffect(
    useCallback(() => {
      setLoading(true);
      void loadFirstPage();
    }, [loadFirstPage]),
  );

  useEffect(
    () =>
      useContactsStore.subscribe(({ blockedRevision }, before) => {
        // Neither flag is raised, so the rows change without a spinner.
        if (blockedRevision !== before.blockedRevision) void loadFirstPage();
      }),
    [loadFirstPage],
  );

  function refresh() {
    setRefreshing(true);
    return loadFirstPage();
  }

  async function loadMore() {
    // Reaching the end can be reported again while a page is on its way. Before the first page and
    // after the last there is nothing to ask for.
    if (loadingMore || !list?.hasMore) return;
    setLoadingMore(true);
    // The offsets come from the list as rendered, but the page joins the list held when it
    // arrives. A row that was unblocked in between is thus not brought back from the older copy.
    const load = fetchPage({ offsetDate: list.nextOffsetDate, offsetId: list.nextOffsetId }).then((page) =>
      setList((held = EMPTY_BLOCKED_LIST) => appendBlockedPage(held, page)),
    );
    await alertingFailure(load, t("contacts.blockedPageFailed"));
    setLoadingMore(false);
  }

  function unblock(userId: string) {
    // The row goes only after the server has agreed. A list that was never read stays undefined.
    const change = contactActions
      .unblock(userId)
      .then(() => setList((held) => held && removeBlocked(held, userId)));
    return alertingFailure(change, t("contacts.unblockFailed"));
  }

  return { users: list?.users, loading, refreshing, loadingMore, refresh, loadMore, unblock };
}
