/** The product is null when the signal does not say what may have been paid for. */
type PaymentListener = (product: string | null) => void;

const listeners = new Set<PaymentListener>();

export function onPaymentSignal(listener: PaymentListener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function emitPaymentSignal(product: string | null): void {
  for (const listener of [...listeners]) {
    try {
      listener(product);
    } catch (error) {
      console.warn("[payments] слушатель сигнала оплаты упал:", error);
    }
  }
}
