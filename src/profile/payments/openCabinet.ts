/*
 * Fetches a cabinet address for the product and opens it; a failure of either step rejects.
 */
import { Linking } from "../../foundation/trackedToolkit";
import type { Product } from "../../wire/payments";
import { paymentsApi } from "./paymentsApi";

export async function openCabinetFor(product: Product): Promise<void> {
  const { url } = await paymentsApi.exportCabinetToken(product);
  await Linking.openURL(url);
}
