import { stopAll } from "../../foundation/async/stop";
import { onForeground } from "../../foundation/onForeground";
import type { Product } from "../../wire/payments";
import { onPaymentSignal } from "./paymentSignals";

/** A return to the app counts too, because the user comes back from the cabinet in the browser. */
export function onPossiblePayment(product: Product, run: () => void): () => void {
  return stopAll([
    onPaymentSignal((paid) => {
      if (paid === null || paid === product) run();
    }),
    onForeground(run),
  ]);
}
