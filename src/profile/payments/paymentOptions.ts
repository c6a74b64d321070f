import { useEffect, useState } from "react";
import { unknownVariant } from "../../foundation/errors/unknownVariant";
import { useLatest } from "../../foundation/useLatest";
import type { Sku } from "../../wire/payments";
import { paymentsApi } from "./paymentsApi";

/** This client offers no app store, and "unsupported" stands for methods that it does not know. */
export interface PaymentOptionsView {
  kind: "cabinet" | "storeOnly" | "unsupported" | "none";
}

type Methods = readonly { type: string }[];

const STORE_METHODS = ["paymentMethodGooglePlay", "paymentMethodAppStore"];

export function paymentOptionsView(methods: Methods): PaymentOptionsView {
  let hasStore = false;
  let hasUnknown = false;
  for (const method of methods) {
    if (method.type === "paymentMethodCabinet") return { kind: "cabinet" };
    if (STORE_METHODS.includes(method.type)) hasStore = true;
    else hasUnknown = unknownVariant(method, "payments.paymentMethod", true);
  }
  if (hasStore) return { kind: "storeOnly" };
  return { kind: hasUnknown ? "unsupported" : "none" };
}

export const combinedPaymentOptionsView = (lists: readonly Methods[]) => paymentOptionsView(lists.flat());

/** The cabinet is also offered while the options are not known. */
export const cabinetReachable = (view: PaymentOptionsView | null) => view === null || view.kind === "cabinet";

async function loadOptions(skus: readonly Sku[]): Promise<PaymentOptionsView | null> {
  try {
    const answers = await Promise.all(skus.map((sku) => paymentsApi.getPaymentOptions(sku)));
    return combinedPaymentOptionsView(answers.map(({ methods }) => methods));
  } catch (error) {
    console.warn("[payments] payments.getPaymentOptions не удался:", error);
    return null;
  }
}

/** The view is null until it is loaded and after a failure. While not `enabled` it stays as it was. */
export function usePaymentOptions(skus: readonly Sku[], enabled = true): PaymentOptionsView | null {
  const [view, setView] = useState<PaymentOptionsView | null>(null);
  const latestSkus = useLatest(skus);
  const key = skus.join("|");

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the products, whose list may be new at each render
  useEffect(() => {
    if (!enabled) return;
    let isCurrent = true;
    void loadOptions(latestSkus.current).then((loaded) => isCurrent && setView(loaded));
    return () => {
      isCurrent = false;
    };
  }, [key, enabled, latestSkus]);

  return view;
}
