import type { ChatThreadParams, useMainNavigation } from "../../routes/routes";

/** Goes back to a chat that lies right under this screen, where `navigate` would stack a second copy of it. */
export function returningToChat(navigation: ReturnType<typeof useMainNavigation>) {
  return {
    navigate(route: "ChatThread", params: ChatThreadParams): void {
      const under = navigation.getState().routes.at(-2);
      const shown = under?.name === route && under.params && "conversationId" in under.params && under.params;
      if (shown && shown.conversationId === params.conversationId) navigation.popTo(route, params);
      else navigation.navigate(route, params);
    },
  };
}
