import { useRef, useState } from "react";
import { useUserDirectoryStore } from "../../../chatdata/directory/userDirectoryStore";
import type { UserCard } from "../../../wire/records";
import { contactsApi } from "../contactsApi";

const MIN_QUERY_LENGTH = 3;

async function findUsers(query: string): Promise<UserCard[]> {
  try {
    return (await contactsApi.search(query)).data.users;
  } catch (error) {
    console.warn("[contacts] поиск не удался:", error);
    return [];
  }
}

/** Searches by user name at every change of the text. */
export function useUserSearch() {
  const [text, setText] = useState("");
  const [results, setResults] = useState<UserCard[]>([]);
  // Invited users leave the list, but were found all the same.
  const [dropped, setDropped] = useState<string[]>([]);
  const [running, setRunning] = useState(false);
  // Answers come in any order, and only the one to the latest text counts.
  const lastChange = useRef(0);

  async function changeText(next: string) {
    const change = ++lastChange.current;
    const query = next.trim();
    const isLongEnough = query.length >= MIN_QUERY_LENGTH;
    setText(next);
    setRunning(isLongEnough);
    if (!isLongEnough) return setResults([]);

    const users = await findUsers(query);
    if (change !== lastChange.current) return;
    useUserDirectoryStore.getState().rememberUsers(users);
    setResults(users);
    setDropped([]);
    setRunning(false);
  }

  return {
    text,
    results: results.filter(({ id }) => !dropped.includes(id)),
    running,
    foundNobody: text.length >= MIN_QUERY_LENGTH && !running && results.length === 0,
    changeText: (next: string) => void changeText(next),
    drop: (userId: string) => setDropped((ids) => [...ids, userId]),
  };
}
