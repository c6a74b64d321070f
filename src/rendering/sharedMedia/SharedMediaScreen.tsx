// The browser of what a conversation has exchanged: its media, files and links, by month.

import { useState } from "react";
import { spacing } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { useRouteParams } from "../../routes/routes";
import { TabChips } from "../../uikit/UiKit";
import { CategoryList } from "./CategoryList";
import { useSharedCounts } from "./sharedMediaHooks";
import { SHARED_MEDIA_CATEGORIES, type SharedMediaCategory } from "./sharedMediaLoading";
import { sharedTabItems } from "./sharedTabs";
import { useSharedMediaActions } from "./useSharedMediaActions";

/**
 * The counts decide which chips appear, and the active category decides what the list shows. That
 * category is also the list's key, so changing it mounts a new list instead of carrying scroll and
 * paging state over.
 */
export function SharedMediaScreen() {
  const { conversationId, title, category } = useRouteParams<"SharedMedia">();
  const counts = useSharedCounts(conversationId);
  const { overlays, ...actions } = useSharedMediaActions(conversationId, title);
  const [active, setActive] = useActiveCategory(category);
  // The active category keeps its chip even at a count of 0: if the route asks for links and only
  // media exist, both chips show.
  const tabs = SHARED_MEDIA_CATEGORIES.filter((key) => key === active || counts[key] > 0);

  return (
    <View style={styles.screen}>
      <View style={tabs.length > 1 && styles.tabs}>
        <TabChips items={sharedTabItems(counts, tabs)} active={active} onChange={setActive} />
      </View>
      <CategoryList {...actions} key={active} conversationId={conversationId} category={active} />
      {overlays}
    </View>
  );
}

/** The user's choice, until the route asks for another category. */
function useActiveCategory(asked: SharedMediaCategory | undefined) {
  const [choice, setChoice] = useState({ asked, active: asked ?? "media" });
  // Setting state while rendering makes React render again at once. The new `asked` is stored too,
  // so the condition is false on that pass and it cannot loop. A route that stops asking leaves
  // the active category as it is.
  if (choice.asked !== asked) setChoice({ asked, active: asked ?? choice.active });
  // Storing the present `asked` with the choice keeps the next render from taking the choice back.
  return [choice.active, (active: SharedMediaCategory) => setChoice({ asked, active })] as const;
}

const styles = StyleSheet.create({ screen: { flex: 1 }, tabs: { paddingTop: spacing.xs } });
