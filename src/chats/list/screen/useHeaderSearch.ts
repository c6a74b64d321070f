import { useCallback, useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { BackHandler } from "../../../foundation/trackedToolkit";
import { useFocusEffect } from "../../../platform/navigation";
import type { HeaderSearchProps } from "../../../uikit/frames/ScreenHeader";
import { useTabBarStore } from "../../../uikit/tabBarStore";

const TAB_BAR_REASON = "chatsSearch";

/** While it is open on the screen in front, the search takes the tab bar's room and the back key. */
export function useHeaderSearch() {
  const [query, setQuery] = useState<string>();
  const isOpen = query !== undefined;

  useFocusEffect(
    useCallback(() => {
      if (!isOpen) return undefined;
      const { setHidden } = useTabBarStore.getState();
      setHidden(TAB_BAR_REASON, true);
      const backKey = BackHandler.addEventListener("hardwareBackPress", () => {
        setQuery(undefined);
        return true;
      });
      return () => {
        backKey.remove();
        setHidden(TAB_BAR_REASON, false);
      };
    }, [isOpen]),
  );

  const field: HeaderSearchProps = {
    value: query ?? "",
    placeholder: t("chats.search.headerPlaceholder"),
    closeLabel: t("chats.search.close"),
    onChangeText: setQuery,
    onClose: () => setQuery(undefined),
  };
  return { query, field: isOpen ? field : undefined, open: () => setQuery("") };
}
