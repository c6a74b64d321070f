import { isRecord } from "../json";
import { toText } from "../toText";

/** For logs. Native modules and libraries also throw plain objects and texts. */
export function errorMessageOf(error: unknown): string {
  return isRecord(error) && typeof error.message === "string" ? error.message : toText(error);
}

/** The code that the device or a library gave its error; the server's is read by `getErrorCode`. */
export function nativeCodeOf(error: unknown): string | undefined {
  const code = isRecord(error) ? error.code : undefined;
  return typeof code === "string" || typeof code === "number" ? String(code) : undefined;
}
