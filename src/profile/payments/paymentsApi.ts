// Nothing is sold inside the app. This folder asks the server how a product can be paid, opens the cabinet in the
// browser, and tells the screens that wait when a payment may have gone through.

import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import type { Product, Sku } from "../../wire/payments";

export function createPaymentsApi({ get, post }: ApiTransport) {
  return {
    getPaymentOptions: async (sku: Sku, billingCountry?: string) =>
      (await get("/api/payments.getPaymentOptions", { params: { sku, billingCountry } })).data,
    getPhoneVerificationState: async () => (await get("/api/payments.getPhoneVerificationState")).data,
    exportCabinetToken: async (purpose: Product, phoneNumber?: string) =>
      (await post("/api/account.exportCabinetToken", { purpose, phoneNumber })).data,
  };
}

export const paymentsApi = createPaymentsApi(apiTransport);
