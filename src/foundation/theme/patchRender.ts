import type { ReactNode } from "react";

export type Render<Props> = (props: Props, ref: unknown) => ReactNode;

/**
 * Wraps a `forwardRef` component in place, so that the change also reaches those who imported it earlier.
 * The marker lives on the component: it holds even when this module is loaded a second time.
 */
export function patchRender<Props>(
  component: object,
  marker: string,
  wrap: (render: Render<Props>) => Render<Props>,
): void {
  if (!hasRender<Props>(component) || marker in component) return;
  Object.assign(component, { [marker]: true, render: wrap(component.render) });
}

function hasRender<Props>(component: object): component is { render: Render<Props> } {
  return "render" in component && typeof component.render === "function";
}
