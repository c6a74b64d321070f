/** At 1 Mbit/s such a transfer takes 16 s. */
const LONG_BYTES = 2_000_000;

/** Long transfers leave a place to short ones, so no voice message waits behind a film. */
export const isLongTransfer = (bytes = 0) => bytes > LONG_BYTES;
