import { useEffect, useState } from "react";
import { useUserDirectoryStore } from "../../../chatdata/directory/userDirectoryStore";
import { untilDone } from "../../../foundation/async/retries";
import type { UserCard } from "../../../wire/records";
import { contactsApi } from "../contactsApi";

const MIN_QUERY_LENGTH = 3;

/** Searches by user name at every change of the text. */
export function useUserSearch() {
  const [text, setText] = useState("");
  /** It stays until the server has answered for the latest text. */
  const [answer, setAnswer] = useState<{ query: string; users: UserCard[] }>();
  // Invited users leave the list, but were found all the same.
  const [dropped, setDropped] = useState<string[]>([]);
  const query = text.trim();
  const isLongEnough = query.length >= MIN_QUERY_LENGTH;

  useEffect(() => {
    if (!isLongEnough) return setAnswer(undefined);
    let isLatest = true;
    const stopAsking = untilDone(async () => {
      const { users } = (await contactsApi.search(query)).data;
      if (!isLatest) return;
      useUserDirectoryStore.getState().rememberUsers(users);
      setAnswer({ query, users });
      setDropped([]);
    }, "[contacts] поиск не удался:");
    return () => {
      isLatest = false;
      stopAsking();
    };
  }, [query, isLongEnough]);

  const running = isLongEnough && answer?.query !== query;
  const found = answer?.users ?? [];
  return {
    text,
    results: found.filter(({ id }) => !dropped.includes(id)),
    running,
    foundNobody: text.length >= MIN_QUERY_LENGTH && !running && found.length === 0,
    changeText: setText,
    drop: (userId: string) => setDropped((ids) => [...ids, userId]),
  };
}
