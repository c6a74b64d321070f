/*
 * Writes each contacts message to the console and to `diagLog`.
 */
import { diagLog } from "../../foundation/diagnostics/diagLog";

export function logContacts(text: string): void {
  console.log(`[contacts] ${text}`);
  diagLog("contacts", text);
}
