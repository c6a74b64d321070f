import axe from "axe-core";
import { type Finding, quote } from "./finding";
import { frontLayer } from "./page";

const RULES = {
  // Judged by contrast.ts, in every form.
  "color-contrast": { enabled: false },
  "label-content-name-mismatch": { enabled: true },
};

/** Runs in the page. What lies behind a window is judged in the scene where it is in front. */
export async function findScreenReaderFaults(): Promise<Finding[]> {
  const layer = frontLayer();
  const scope = layer === document.body ? document : (layer.closest("body > *") ?? layer);
  const { violations } = await axe.run(scope, {
    rules: RULES,
    elementRef: true,
    resultTypes: ["violations"],
  });
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ element, failureSummary }) => ({
      kind: "screen reader" as const,
      subject: `${id} on ${element?.role ?? element?.localName} ${quote(element?.ariaLabel ?? element?.textContent ?? "")}`,
      detail: failureSummary?.split("\n")[1]?.trim(),
    })),
  );
}
