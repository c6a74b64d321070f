import { useState } from "react";

/** The ids stand in the order of choosing. */
export function useChosenPeople() {
  const [chosenIds, setChosenIds] = useState<readonly string[]>([]);
  const toggle = ({ userId }: { userId: string }) =>
    setChosenIds((ids) => (ids.includes(userId) ? ids.filter((id) => id !== userId) : [...ids, userId]));
  return { chosenIds, toggle, clear: () => setChosenIds([]) };
}
