import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import type { HeaderSearchProps } from "../../../uikit/frames/ScreenHeader";
import { useBackKey } from "../../../uikit/frames/useBackKey";
import { useHiddenTabBar } from "../../../uikit/frames/useHiddenTabBar";

/** While it is open on the screen in front, the search takes the tab bar's room and the back key. */
export function useHeaderSearch() {
  const [query, setQuery] = useState<string>();
  const isOpen = query !== undefined;
  const close = () => setQuery(undefined);

  useHiddenTabBar("chatsSearch", isOpen);
  useBackKey(isOpen, close);

  const field: HeaderSearchProps = {
    value: query ?? "",
    placeholder: t("chats.search.headerPlaceholder"),
    closeLabel: t("chats.search.close"),
    onChangeText: setQuery,
    onClose: close,
  };
  return { query, field: isOpen ? field : undefined, open: () => setQuery("") };
}
