const [first = 1, last = first] = process.env.CHAOS_SEEDS?.split("-").map(Number) ?? [];

/** `CHAOS_SEEDS=100-199` runs those instead of the one that is fixed here. */
export const seeds = Array.from({ length: last - first + 1 }, (_, index) => first + index);
