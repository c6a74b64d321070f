import { usePreventRemove } from "../../platform/navigation";
import { useMainNavigation } from "../../routes/routes";

const BACK = ["GO_BACK", "POP"];

/** Back ends the mode instead of leaving. Every other way out, such as a pressed notification, is followed. */
export function useBackEnds(isInMode: boolean, endMode: () => void): void {
  const navigation = useMainNavigation();
  usePreventRemove(isInMode, ({ data: { action } }) => {
    if (BACK.includes(action.type)) endMode();
    else navigation.dispatch(action);
  });
}
