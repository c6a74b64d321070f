import { useId } from "react";

/** Gives a component's source a name that no other on the map has. */
export const useSourceId = (prefix: string) => prefix + useId().replace(/[^A-Za-z0-9]/g, "");
