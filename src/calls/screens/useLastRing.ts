import { useState } from "react";

/** A ringing screen still slides away when its ring has left the store, and shows the last one meanwhile. */
export function useLastRing<Ring>(ring: Ring | null): Ring | null {
  const [last, setLast] = useState(ring);
  if (ring && ring !== last) setLast(ring);
  return ring ?? last;
}
