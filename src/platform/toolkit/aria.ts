import type { AccessibilityProps, Role } from "react-native";

/** Roles of phones that react-native-web drops, or passes on under a name that no browser knows. */
const WEB_ROLES: Partial<Record<string, Role>> = {
  imagebutton: "button",
  keyboardkey: "button",
  togglebutton: "button",
  tabbar: "tablist",
};

/** A phone calls a button "selected"; a browser knows that of tabs and options only, and calls a button "pressed". */
function selectedAsPressed<Props extends AccessibilityProps>(props: Props): Props {
  const selected = props["aria-selected"] ?? props.accessibilityState?.selected;
  if (selected === undefined || !(props.role ?? props.accessibilityRole)?.endsWith("button")) return props;
  return {
    ...props,
    accessibilityState: { ...props.accessibilityState, selected: undefined },
    "aria-selected": undefined,
    "aria-pressed": selected,
  };
}

/** Fills in the `accessibility…` props that react-native-web does not carry to the page by itself. */
export function withAria<Props extends AccessibilityProps>(given: Props): Props {
  const props = selectedAsPressed(given);
  const role = props.accessibilityRole && WEB_ROLES[props.accessibilityRole];
  const hidden =
    props.accessibilityElementsHidden || props.importantForAccessibility === "no-hide-descendants";
  const modal = props.accessibilityViewIsModal;
  if (!role && !hidden && !modal) return props;
  return {
    ...(role && { role }),
    ...(hidden && { "aria-hidden": true }),
    ...(modal && { "aria-modal": true }),
    ...props,
  };
}
